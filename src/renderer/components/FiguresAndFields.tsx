import type { ReactNode } from "react";

interface FiguresAndFieldsProps {
  readonly figures: ReactNode;
  readonly children: ReactNode;
}

/** Figures, and beside them the fields that are filled in with an eye on them: neither pushes the other out of sight. */
export const FiguresAndFields = ({ figures, children }: FiguresAndFieldsProps) => (
  <div className="grid grid-cols-2 items-start gap-screen">
    <div className="flex min-w-0 flex-col gap-field">{figures}</div>
    <div className="sticky top-0 flex min-w-0 flex-col gap-field">{children}</div>
  </div>
);
