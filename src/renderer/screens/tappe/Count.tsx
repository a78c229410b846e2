import { formatNumber } from "#shared/utils/numbers.ts";
import { Latin } from "#ui/components/Latin.tsx";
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
      {label}: <Latin>{formatNumber(value)}</Latin>
      {total !== undefined && (
        <>
          {` ${t.tdTotalCount} `}
          <Latin>{formatNumber(total)}</Latin>
        </>
      )}
    </span>
  );
}
