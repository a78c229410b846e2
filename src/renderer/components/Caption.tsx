import type { ReactNode } from "react";

/** A quiet line under a control or a figure. */
export const Caption = ({ children }: { readonly children: ReactNode }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
);
