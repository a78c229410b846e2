import { type ReactNode, useId } from "react";
import { cn } from "#ui/components/cn.ts";

interface PanelProps {
  readonly heading: string;
  readonly isBoxed?: boolean;
  readonly children: ReactNode;
}

/** One headed section of the dialog. */
export function Panel({ heading, isBoxed = false, children }: PanelProps) {
  const id = useId();
  return (
    <section
      aria-labelledby={id}
      className={cn("grid content-start gap-near", isBoxed && "rounded-card border p-field")}
    >
      <h3 id={id} className="font-title">
        {heading}
      </h3>
      {children}
    </section>
  );
}
