/*
 * Wraps a masked `Input` in a `Field`; the caller holds the text and gets each edit through
 * `onChange`.
 */
import type { ComponentProps } from "react";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";

export const PasswordField = ({
  label,
  value,
  onChange,
  isInvalid,
  ...props
}: {
  readonly label: string;
  readonly value: string;
  readonly onChange: (password: string) => void;
  readonly isInvalid?: boolean;
  /**
   * Required, so that every use tells password managers whether to fill in a stored password or
   * offer a new one.
   */
  readonly autoComplete: "current-password" | "new-password";
} & Pick<ComponentProps<typeof Input>, "ref" | "autoFocus" | "disabled">) => (
  <Field label={label}>
    <Input
      type="password"
      value={value}
      onValueChange={onChange}
      aria-invalid={isInvalid}
      className="h-button"
      {...props}
    />
  </Field>
);
