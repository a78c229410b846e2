import type { ReactNode } from "react";

/** A line of small, muted text under a control or a figure. */
export const Caption = ({ children }: { readonly children: ReactNode }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
);
