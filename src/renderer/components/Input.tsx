import { Input as KitInput } from "@base-ui/react/input";
import { type ComponentProps, useId } from "react";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { useControlNotes } from "#ui/components/Field.tsx";

/** The border and states shared by all inputs. Disabling is not animated: the frames would hold up a dialog's write. */
export const BOX =
  "w-full min-w-0 rounded-control border border-input bg-card transition-colors duration-(--motion-press) hover:border-foreground disabled:transition-none has-disabled:transition-none";

const TEXT_INPUT_CLASSES =
  "px-2.5 text-base md:text-sm focus-visible:box-focus aria-invalid:box-invalid disabled:pointer-events-none disabled:bg-muted disabled:opacity-62";

/** These input types are left to right in every language. */
const LATIN_TYPES = new Set(["date", "email", "number", "password", "tel", "time", "url"]);

/**
 * Text takes its direction from its first letter, but stays aligned under its label. Pass `dir="ltr"` for a code or a
 * number in a text input: without a letter, its digit groups would be reordered.
 */
export function Input({
  className,
  type = "text",
  dir = LATIN_TYPES.has(type) ? "ltr" : undefined,
  suggestions,
  ...props
}: PartProps<typeof KitInput> & { readonly suggestions?: readonly string[] | undefined }) {
  const listId = useId();
  const notes = useControlNotes(props["aria-describedby"]);
  const input = (
    <KitInput
      data-slot="input"
      type={type}
      dir={dir}
      list={suggestions && listId}
      className={cn(BOX, TEXT_INPUT_CLASSES, "h-control figure-box [&:not([dir])]:[unicode-bidi:plaintext]", className)}
      {...props}
      {...notes}
    />
  );
  if (!suggestions) return input;
  return (
    <>
      {input}
      <datalist id={listId}>
        {suggestions.map((text) => (
          <option key={text} value={text} />
        ))}
      </datalist>
    </>
  );
}

export function Textarea({ className, ...props }: ComponentProps<"textarea">) {
  const notes = useControlNotes(props["aria-describedby"]);
  return (
    <textarea
      data-slot="textarea"
      className={cn(
        BOX,
        TEXT_INPUT_CLASSES,
        "field-sizing-content min-h-16 resize-none py-1.5 figure-box [&:not([dir])]:[unicode-bidi:plaintext]",
        className,
      )}
      {...props}
      {...notes}
    />
  );
}
