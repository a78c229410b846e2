/*
 * Shows a message in a box whose tone comes from `variant`, with `info` as the default. The parts
 * work together through CSS alone: a direct `svg` child switches the grid to two columns and spans
 * three rows, so that the title and the description stand beside it.
 */
import { cva, type VariantProps } from "class-variance-authority";
import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

/** Use one of these tones for any new kind of message, rather than adding another. */
const alertVariants = cva(
  [
    "grid w-full grid-cols-[1fr] items-start gap-x-2.5 rounded-card border px-3.5 py-2.5 text-start text-sm",
    "has-[>svg]:grid-cols-[auto_1fr] [&>svg]:row-span-3 [&>svg]:mt-[0.1875rem] [&>svg]:size-4.5 [&>svg]:shrink-0",
  ],
  {
    variants: {
      variant: {
        info: "border-info-border bg-info-surface text-foreground [&>svg]:text-info",
        warning: "border-warning-border bg-warning-surface text-foreground [&>svg]:text-warning",
        success: "border-success-border bg-success-surface text-foreground [&>svg]:text-success",
        destructive:
          "border-destructive-border bg-destructive-surface text-destructive *:data-[slot=alert-description]:text-destructive",
        default: "bg-card text-card-foreground [&>svg]:text-muted-foreground",
      },
    },
    defaultVariants: { variant: "info" },
  },
);

/** Has the role "alert". Pass "status" for a calm notice, and "presentation" inside a live region. */
export function Alert({
  className,
  variant,
  role = "alert",
  ...props
}: ComponentProps<"div"> & VariantProps<typeof alertVariants>) {
  // `role` is taken out of the props for its default. The other props are spread last, so one with
  // the same name replaces `data-slot`.
  return <div data-slot="alert" role={role} className={cn(alertVariants({ variant }), className)} {...props} />;
}

export function AlertTitle({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="alert-title" className={cn("font-title", className)} {...props} />;
}

/**
 * The destructive tone recolours this part by its `data-slot`, so another value there would leave
 * the text in the plain foreground colour.
 */
export function AlertDescription({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="alert-description" className={cn("text-foreground", className)} {...props} />;
}
