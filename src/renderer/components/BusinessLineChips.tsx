import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { ChipGroup } from "#ui/components/ChipGroup.tsx";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface BusinessLineChipsProps {
  readonly lines: readonly BusinessLine[];
  readonly value: readonly BusinessLine[];
  readonly onChange: (chosen: readonly BusinessLine[]) => void;
}

/** Filters a list by business line. Renders nothing unless there are several lines to choose from. */
export function BusinessLineChips({ lines, ...chips }: BusinessLineChipsProps) {
  const t = useStrings();
  if (lines.length < 2) return null;
  return <ChipGroup {...chips} label={t.orderBusinessLine} all={lines} labelOf={businessLineLabel} />;
}
