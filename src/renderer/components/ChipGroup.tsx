import { FilterChips } from "#ui/components/FilterChips.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

interface ChipGroupProps<Value extends string> {
  readonly label: string;
  readonly all: readonly Value[];
  readonly labelOf: (value: Value, t: Strings) => string;
  readonly value: readonly Value[];
  readonly onChange: (chosen: readonly Value[]) => void;
}

/** `FilterChips` over a list of codes. What is chosen is reported in the order of that list. */
export function ChipGroup<Value extends string>({ all, labelOf, onChange, ...chips }: ChipGroupProps<Value>) {
  const t = useStrings();
  return (
    <FilterChips
      {...chips}
      options={all.map((value) => ({ value, label: labelOf(value, t) }))}
      onChange={(chosen) => onChange(all.filter((value) => chosen.includes(value)))}
    />
  );
}
