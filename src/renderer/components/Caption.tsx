import type { ReactNode } from "react";
import { cn } from "#ui/components/cn.ts";

interface CaptionProps {
  readonly className?: string | undefined;
  readonly children: ReactNode;
}

/** A line of small, muted text under a control or a figure. */
export const Caption = ({ className, children }: CaptionProps) => (
  <p className={cn("text-xs text-muted-foreground", className)}>{children}</p>
);
