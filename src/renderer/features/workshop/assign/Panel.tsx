import { type ReactNode, useId } from "react";
import { cn } from "#ui/components/cn.ts";
import { RequiredMark } from "#ui/components/Field.tsx";

interface PanelProps {
  readonly heading: string;
  /** It asks for a choice that the dialog cannot do without. */
  readonly required?: boolean;
  readonly isBoxed?: boolean;
  readonly children: ReactNode;
}

/** One headed section of the dialog. */
export function Panel({ heading, required = false, isBoxed = false, children }: PanelProps) {
  const id = useId();
  return (
    <section
      aria-labelledby={id}
      className={cn("grid content-start gap-near", isBoxed && "rounded-card border p-field")}
    >
      <h3 id={id} className="font-title">
        {heading}
        {required && <RequiredMark />}
      </h3>
      {children}
    </section>
  );
}
