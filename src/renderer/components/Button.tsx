/*
 * Turns a variant and a size into classes and puts them on Base UI's button, which supplies the
 * behaviour. The classes also react to the surroundings: inside an element whose `data-slot` is
 * `table-row`, the default and destructive variants are quieter until the row is hovered. Icons
 * are sized by the button unless their own class contains `size-`. Other components can use
 * `buttonVariants` alone to get the look without the behaviour.
 */
import { Button as KitButton } from "@base-ui/react/button";
import { cva, type VariantProps } from "class-variance-authority";
import { isValidElement } from "react";
import { cn, type PartProps } from "#ui/components/cn.ts";

/** Shared with links that look like buttons. */
export const buttonVariants = cva(
  [
    "relative inline-flex shrink-0 items-center justify-center gap-near rounded-control border border-transparent",
    "font-label whitespace-nowrap select-none transition-colors duration-(--motion-press)",
    // Extends the touch target beyond the visible edge.
    "after:absolute after:inset-x-0 after:-inset-y-reach",
    "disabled:pointer-events-none disabled:opacity-48 data-disabled:pointer-events-none data-disabled:opacity-48",
    "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      variant: {
        default: [
          "bg-primary text-primary-foreground hover:bg-primary-hover active:bg-primary-active",
          "**:data-[slot=kbd]:bg-primary-foreground/18 **:data-[slot=kbd]:text-inherit",
          // In a table row it is an outline until the row is hovered: a column of solid buttons would be too loud.
          "in-[[data-slot=table-row]:not(:hover,:focus-within)]:border-primary",
          "in-[[data-slot=table-row]:not(:hover,:focus-within)]:bg-card",
          "in-[[data-slot=table-row]:not(:hover,:focus-within)]:text-primary",
        ],
        outline: [
          "border-input bg-card text-foreground hover:border-foreground hover:bg-accent active:bg-secondary",
          "aria-pressed:border-primary aria-pressed:bg-secondary aria-pressed:text-secondary-foreground",
        ],
        secondary: "border-primary bg-secondary text-secondary-foreground hover:bg-selected active:bg-secondary",
        ghost: "bg-transparent text-foreground hover:bg-accent active:bg-secondary data-popup-open:bg-accent",
        destructive: [
          "border-destructive-border bg-destructive-surface text-destructive",
          "hover:border-destructive hover:bg-destructive hover:text-destructive-foreground",
          "active:bg-destructive-hover active:text-destructive-foreground",
          "in-data-[slot=table-row]:not-hover:border-transparent in-data-[slot=table-row]:not-hover:bg-transparent",
        ],
        link: "text-primary underline decoration-1 underline-offset-[0.3em] hover:decoration-2",
      },
      size: {
        default: "h-button px-4 text-sm",
        xs: "h-6 gap-tight rounded-chip px-near text-xs [&_svg:not([class*='size-'])]:size-3.5",
        sm: "h-control px-field text-sm",
        lg: "h-button-lg px-5 text-lg font-title [&_svg:not([class*='size-'])]:size-5",
        icon: "size-button text-sm",
        "icon-sm": "size-control text-sm after:-inset-x-reach",
      },
    },
    compoundVariants: [{ variant: "link", size: ["default", "sm", "xs", "lg"], class: "px-0.5" }],
    defaultVariants: { variant: "default", size: "default" },
  },
);

/**
 * Joins the props of Base UI's button with `variant` and `size`, so wrappers can pick those two
 * from here and stay in step with the variants above.
 */
export type ButtonProps = PartProps<typeof KitButton> & VariantProps<typeof buttonVariants>;

/**
 * `render` replaces the element that is drawn, while the classes and the behaviour stay the same.
 * `variant` and `size` are used up here and do not reach Base UI.
 */
export function Button({ className, variant, size, render, ...props }: ButtonProps) {
  // Base UI must know when the element is not a native button, to add the role and key handling.
  const isOtherElement = isValidElement(render) && typeof render.type === "string" && render.type !== "button";
  // With `render={<a />}` the type is the string "a", so `nativeButton` is false. Without
  // `render`, or with a `<button>`, it is true. An element of a component has a function or an
  // object as its type, which does not tell what it will draw, so it counts as native too. A
  // caller who knows better can pass `nativeButton`, because the props are spread last.
  return (
    <KitButton
      data-slot="button"
      className={cn(buttonVariants({ variant, size }), className)}
      nativeButton={!isOtherElement}
      render={render}
      {...props}
    />
  );
}
