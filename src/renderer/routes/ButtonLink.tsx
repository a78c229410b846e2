import type { VariantProps } from "class-variance-authority";
import ArrowLeft from "lucide-react/icons/arrow-left";
import { Link, type LinkProps } from "react-router";
import { buttonVariants } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";

/** A link that looks like a button. */
export function ButtonLink({ variant, size, className, ...props }: LinkProps & VariantProps<typeof buttonVariants>) {
  return <Link data-slot="button" className={cn(buttonVariants({ variant, size }), className)} {...props} />;
}

/** A link from a record back to the screen that it was opened from. */
export const BackLink = ({ children, ...props }: LinkProps) => (
  <ButtonLink variant="ghost" size="sm" {...props}>
    <ArrowLeft className="mirrored" />
    {children}
  </ButtonLink>
);
