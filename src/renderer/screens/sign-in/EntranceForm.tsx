import type { ReactNode } from "react";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";

/** What an entrance card asks for, below the reason for which it was refused. */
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
