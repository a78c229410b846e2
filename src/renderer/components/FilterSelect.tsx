import { cn } from "#ui/components/cn.ts";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface FilterSelectProps {
  /** Says what is filtered, also once something is chosen: "Artisan: All". */
  readonly label: string;
  readonly options: readonly { readonly value: string; readonly label: string }[];
  /** `""` for all. */
  readonly value: string;
  readonly onChange: (value: string) => void;
  readonly id?: string;
}

/** A filter with one choice among many, such as a person. */
export function FilterSelect({ label, value, onChange, ...select }: FilterSelectProps) {
  const t = useStrings();
  return (
    <FormSelect
      {...select}
      aria-label={label}
      caption={label}
      className={cn("w-56 max-w-56 grow basis-44", value !== "" && "border-primary bg-secondary")}
      placeholder={t.filterAll}
      value={value}
      onValueChange={onChange}
    />
  );
}
