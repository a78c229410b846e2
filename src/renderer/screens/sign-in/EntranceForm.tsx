import type { ReactNode } from "react";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";

/** The form of an entrance card, with its error above the fields. */
export const EntranceForm = ({
  error,
  onSubmit,
  children,
}: {
  readonly error: string | undefined;
  readonly onSubmit: () => void;
  readonly children: ReactNode;
}) => (
  <form
    className="grid gap-group"
    onSubmit={(event) => {
      event.preventDefault();
      onSubmit();
    }}
  >
    <ErrorRegion error={error} />
    {children}
  </form>
);
