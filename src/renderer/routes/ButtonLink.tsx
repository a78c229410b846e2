import type { VariantProps } from "class-variance-authority";
import { Link, type LinkProps } from "react-router";
import { buttonVariants } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";

/** A link that looks like a button. */
export function ButtonLink({ variant, size, className, ...props }: LinkProps & VariantProps<typeof buttonVariants>) {
  return <Link data-slot="button" className={cn(buttonVariants({ variant, size }), className)} {...props} />;
}
