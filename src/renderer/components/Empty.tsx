import type { ComponentProps, ComponentType, ReactNode } from "react";
import { cn } from "#ui/components/cn.ts";

/** An empty state: says what is missing, and offers the button that adds it. */
export function Empty({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="empty"
      className={cn("flex flex-col items-center gap-field p-screen text-center text-balance", className)}
      {...props}
    />
  );
}

/** An icon passed as the first child is drawn inside the star. */
export function EmptyHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="empty-header"
      className={cn(
        "flex max-w-80 flex-col items-center gap-tight",
        "[&>svg]:mb-near [&>svg]:box-content [&>svg]:size-5 [&>svg]:star [&>svg]:bg-secondary [&>svg]:p-4.5 [&>svg]:text-primary",
        className,
      )}
      {...props}
    />
  );
}

export function EmptyTitle({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="empty-title" className={cn("font-title", className)} {...props} />;
}

export function EmptyDescription({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="empty-description" className={cn("text-muted-foreground", className)} {...props} />;
}

export function EmptyContent({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="empty-content"
      className={cn("flex flex-wrap items-center justify-center gap-near empty:hidden", className)}
      {...props}
    />
  );
}

interface EmptyNoticeProps {
  /** Without one, the notice is drawn as a small box, for a section among others. */
  readonly icon?: ComponentType;
  readonly title: string;
  readonly hint?: string;
  readonly action?: ReactNode;
}

/** The usual empty state. Build any other from the parts above. */
export const EmptyNotice = ({ icon: Icon, title, hint, action }: EmptyNoticeProps) => (
  <Empty className={Icon ? undefined : "rounded-card border border-dashed p-group"}>
    <EmptyHeader>
      {Icon && <Icon />}
      <EmptyTitle>{title}</EmptyTitle>
      {hint !== undefined && <EmptyDescription>{hint}</EmptyDescription>}
    </EmptyHeader>
    {action && <EmptyContent>{action}</EmptyContent>}
  </Empty>
);
