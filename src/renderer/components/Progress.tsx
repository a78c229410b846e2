import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

/** Without a `value` it pulses, for work of unknown length. */
export const Progress = ({ className, ...props }: ComponentProps<"progress">) => (
  <progress
    className={cn(
      "h-1.5 w-full appearance-none overflow-hidden rounded-full bg-muted",
      "[&::-webkit-progress-bar]:bg-muted [&::-webkit-progress-value]:bg-primary",
      "[&::-webkit-progress-value]:transition-[width] [&::-webkit-progress-value]:duration-(--motion-panel)",
      "indeterminate:animate-pulse [&:indeterminate::-webkit-progress-bar]:bg-primary",
      className,
    )}
    {...props}
  />
);
