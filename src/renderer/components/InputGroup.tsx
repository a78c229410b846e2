import { cva, type VariantProps } from "class-variance-authority";
import type { ComponentProps, MouseEvent } from "react";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { BOX, Input } from "#ui/components/Input.tsx";

/** One border around an input and its unit, icon or buttons. */
export function InputGroup({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      role="group"
      data-slot="input-group"
      className={cn(
        BOX,
        "flex h-control items-center text-sm",
        "has-[[data-slot=input-group-control]:focus-visible]:box-focus has-[[aria-invalid=true]]:box-invalid",
        "has-[[data-slot=input-group-control]:disabled]:bg-muted has-[[data-slot=input-group-control]:disabled]:opacity-62",
        "has-[>[data-align^=block]]:h-auto has-[>[data-align^=block]]:flex-col has-[>textarea]:h-auto",
        "has-[>[data-align=block-end]]:[&>input]:pt-2 has-[>[data-align=block-start]]:[&>input]:pb-2",
        "in-data-[slot=combobox-content]:has-[[data-slot=input-group-control]:focus-visible]:box-plain",
        className,
      )}
      {...props}
    />
  );
}

const addonVariants = cva(
  [
    "flex shrink-0 items-center gap-tight text-xs text-muted-foreground select-none",
    "[&>svg]:shrink-0 [&>svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      // The addon overlaps the input's padding. The input cannot drop that padding itself: it may be left to right in a
      // right-to-left page, where its start is the other side.
      align: {
        "inline-start": "order-first -me-1 ps-2.5 has-[>button]:ps-1",
        "inline-end": "order-last -ms-1 pe-2.5 has-[>button]:pe-1",
        "block-start": "order-first w-full px-2.5 pt-2",
        "block-end": "order-last w-full px-2.5 pb-2",
      },
    },
  },
);

/** Clicking the unit or the icon focuses the input. */
function focusControl(event: MouseEvent<HTMLDivElement>) {
  if (event.target instanceof Element && event.target.closest("button")) return;
  event.preventDefault();
  event.currentTarget.parentElement?.querySelector<HTMLElement>("[data-slot=input-group-control]")?.focus();
}

export function InputGroupAddon({
  className,
  align = "inline-start",
  ...props
}: ComponentProps<"div"> & VariantProps<typeof addonVariants>) {
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- only widens what the box beside it listens to
    <div
      data-slot="input-group-addon"
      data-align={align}
      className={cn(addonVariants({ align }), className)}
      onMouseDown={focusControl}
      {...props}
    />
  );
}

const inputGroupButtonVariants = cva("rounded-chip", {
  variants: {
    size: {
      xs: "h-6 px-1.5 text-xs",
      sm: "",
      "icon-xs": "size-6 p-0",
      "icon-sm": "size-control p-0",
    },
  },
});

export function InputGroupButton({
  className,
  type = "button",
  variant = "ghost",
  size = "xs",
  ...props
}: Omit<ButtonProps, "size"> & VariantProps<typeof inputGroupButtonVariants>) {
  return (
    <Button
      type={type}
      variant={variant}
      data-size={size}
      className={cn(inputGroupButtonVariants({ size }), className)}
      {...props}
    />
  );
}

/** The group draws the frame and its states. */
export function InputGroupInput({ className, ...props }: ComponentProps<typeof Input>) {
  return (
    <Input
      data-slot="input-group-control"
      className={cn(
        "h-full flex-1 border-0 bg-transparent focus-visible:box-plain aria-invalid:box-plain",
        "disabled:bg-transparent disabled:opacity-100",
        className,
      )}
      {...props}
    />
  );
}
