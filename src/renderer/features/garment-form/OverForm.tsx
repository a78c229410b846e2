import type { ReactNode } from "react";

/**
 * Messages that go with the next change. They lie over the form's end, which has room for them: above the form they would
 * move it as they go, and the second press of a double click would choose another option.
 */
export const OverForm = ({ children }: { readonly children: ReactNode }) => (
  <div
    role="status"
    className="pointer-events-none absolute inset-x-field bottom-near z-10 *:pointer-events-auto *:shadow-float empty:hidden"
  >
    {children}
  </div>
);
