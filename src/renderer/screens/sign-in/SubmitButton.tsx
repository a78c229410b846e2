/*
 * Renders a full-width submit button that swaps its label and adds a spinner while busy.
 */
import { Button } from "#ui/components/Button.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";

/** Shows `busyLabel` while the form is being submitted. */
export const SubmitButton = ({
  isBusy,
  label,
  busyLabel,
  disabled = false,
}: {
  readonly isBusy: boolean;
  readonly label: string;
  readonly busyLabel: string;
  /**
   * Adds to `isBusy` and cannot override it: a busy button stays disabled.
   */
  readonly disabled?: boolean;
}) => (
  <Button type="submit" className="w-full" disabled={isBusy || disabled}>
    {isBusy && <Spinner aria-hidden role="presentation" />}
    {isBusy ? busyLabel : label}
  </Button>
);
