/*
 * Renders a short label as a `span`, coloured by `variant`. The base classes fix the height and
 * forbid wrapping, so a long text widens the badge instead of breaking into a second line.
 */
import { cva, type VariantProps } from "class-variance-authority";
import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

/** Tinted badges have no border, so that they do not look like buttons. */
const badgeVariants = cva(
  [
    "inline-flex h-5.5 w-fit shrink-0 items-center gap-tight rounded-chip px-1.75 text-xs leading-none font-label",
    "whitespace-nowrap [&>svg]:size-3.25 [&>svg]:shrink-0 [&>svg]:stroke-[2.25]",
  ],
  {
    variants: {
      variant: {
        default: "bg-primary text-primary-foreground",
        secondary: "bg-muted text-foreground",
        destructive: "bg-destructive-surface text-destructive",
        outline: "border text-foreground",
        ghost: "px-0 text-muted-foreground",
        link: "px-0 text-primary underline underline-offset-4",
        success: "bg-success-surface text-success",
        warning: "bg-warning-surface text-warning",
        info: "bg-info-surface text-info",
      },
    },
    defaultVariants: { variant: "default" },
  },
);

/**
 * Without a `variant` the badge gets the solid primary look, whereas `null` adds no variant
 * classes at all. `variant` is taken out of the props so that it does not end up as an attribute
 * of the `span`.
 */
export function Badge({ className, variant, ...props }: ComponentProps<"span"> & VariantProps<typeof badgeVariants>) {
  return <span data-slot="badge" className={cn(badgeVariants({ variant }), className)} {...props} />;
}
