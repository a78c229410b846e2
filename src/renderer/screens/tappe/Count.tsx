import { formatNumber } from "#shared/utils/numbers.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** "Added: 3", or with a total "Shown: 3 of 40". */
export function Count({
  label,
  value,
  total,
}: {
  readonly label: string;
  readonly value: number;
  readonly total?: number;
}) {
  const t = useStrings();
  return (
    <span>
      {label}:{" "}
      {total === undefined
        ? formatNumber(value)
        : fill(t.countOf, { n: formatNumber(value), total: formatNumber(total) })}
    </span>
  );
}
