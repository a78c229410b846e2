import { useMemo } from "react";
import { cn } from "#ui/components/cn.ts";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "#ui/components/Select.tsx";

interface FormSelectProps {
  /** `""` while nothing is chosen. No option may have that value. */
  readonly value: string;
  readonly onValueChange: (value: string) => void;
  readonly options: readonly { readonly value: string; readonly label: string }[];
  /** Also the list's first item, which clears the choice. */
  readonly placeholder?: string | undefined;
  readonly disabled?: boolean | undefined;
  readonly invalid?: boolean | undefined;
  readonly id?: string | undefined;
  /** The name under which a surrounding form submits the value. */
  readonly name?: string | undefined;
  readonly "aria-label"?: string | undefined;
  /** Stands before the value of a select that has no label above it. */
  readonly caption?: string | undefined;
  readonly className?: string | undefined;
}

/** The select of every form. */
export function FormSelect({
  value,
  onValueChange,
  options,
  placeholder,
  disabled = false,
  invalid = false,
  id,
  name,
  caption,
  className,
  ...named
}: FormSelectProps) {
  const items = useMemo(
    () => (placeholder === undefined ? options : [{ value: "", label: placeholder }, ...options]),
    [options, placeholder],
  );
  return (
    <>
      <Select
        items={items}
        value={value}
        // When the chosen item leaves the list, the kit reports the value that it had first, which nobody has chosen.
        onValueChange={(next: string | null, { reason }) => reason === "item-press" && onValueChange(next ?? "")}
        disabled={disabled}
      >
        <SelectTrigger
          {...(id === undefined ? {} : { id })}
          {...named}
          aria-invalid={invalid}
          className={cn("w-full justify-between", className)}
        >
          {caption && (
            <span aria-hidden className="shrink-0 text-muted-foreground">
              {caption}:
            </span>
          )}
          <SelectValue placeholder={placeholder} />
        </SelectTrigger>
        <SelectContent>
          {items.map((item) => (
            <SelectItem
              key={item.value}
              value={item.value}
              className={cn(item.value === "" && "text-muted-foreground")}
            >
              {item.label}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
      {name !== undefined && <input type="hidden" name={name} value={value} />}
    </>
  );
}
