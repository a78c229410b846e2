import type { ReactNode } from "react";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";

interface OverFormProps {
  readonly error?: string | undefined;
  readonly children: ReactNode;
}

/**
 * Messages that come and go while somebody works in the form. They lie over its end, which has room for one of them below
 * the shell's notices: above the form they would move it, and the next press would choose another option.
 */
export const OverForm = ({ error, children }: OverFormProps) => (
  <div
    data-slot="notices"
    className="pointer-events-none absolute inset-x-field bottom-near z-10 grid gap-near **:data-[slot=alert]:pointer-events-auto **:data-[slot=alert]:shadow-float"
  >
    <ErrorRegion error={error} />
    <div role="status" className="grid gap-near empty:hidden">
      {children}
    </div>
  </div>
);
