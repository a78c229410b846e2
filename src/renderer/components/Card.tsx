/*
 * Lays out a card as a column of header, title and content. The size is set once on `Card`, and
 * the parts adapt their padding and text to it through the `group/card` class, so they need to be
 * inside a card for the small size to take effect.
 */
import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

export function Card({
  className,
  size = "default",
  ...props
}: ComponentProps<"div"> & { readonly size?: "default" | "sm" }) {
  return (
    <div
      data-slot="card"
      data-size={size}
      className={cn(
        "group/card flex flex-col gap-group overflow-hidden rounded-card border bg-card py-group text-card-foreground",
        "data-[size=sm]:gap-near data-[size=sm]:py-field has-[>img:first-child]:pt-0 has-[>img:last-child]:pb-0",
        className,
      )}
      {...props}
    />
  );
}

export function CardHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="card-header"
      className={cn("grid gap-tight px-group group-data-[size=sm]/card:px-field", className)}
      {...props}
    />
  );
}

/**
 * `render` can swap the `div` for another element, such as a heading that fits the page's outline.
 * `useRender` turns the `slot` state into the `data-slot` attribute.
 */
export function CardTitle({ className, render, ...props }: useRender.ComponentProps<"div">) {
  return useRender({
    defaultTagName: "div",
    render,
    state: { slot: "card-title" },
    props: mergeProps<"div">(
      { className: cn("text-lg font-title group-data-[size=sm]/card:text-sm", className) },
      props,
    ),
  });
}

export function CardContent({ className, ...props }: ComponentProps<"div">) {
  return (
    <div data-slot="card-content" className={cn("px-group group-data-[size=sm]/card:px-field", className)} {...props} />
  );
}
