import { Menu as KitMenu } from "@base-ui/react/menu";
import { cn, type PartProps } from "#ui/components/cn.ts";
import {
  FLOATING_ITEM,
  FLOATING_LIST_SIZE,
  FLOATING_SURFACE,
  type Placement,
  regainFocus,
} from "#ui/components/floating.ts";

export function DropdownMenu(props: KitMenu.Root.Props) {
  return <KitMenu.Root {...props} />;
}

export function DropdownMenuTrigger(props: PartProps<typeof KitMenu.Trigger>) {
  return <KitMenu.Trigger ref={regainFocus} data-slot="dropdown-menu-trigger" {...props} />;
}

export function DropdownMenuContent({
  className,
  side = "bottom",
  sideOffset = 4,
  align = "start",
  alignOffset = 0,
  ...props
}: PartProps<typeof KitMenu.Popup> & Placement) {
  return (
    <KitMenu.Portal>
      <KitMenu.Positioner className="z-50" {...{ side, sideOffset, align, alignOffset }}>
        <KitMenu.Popup
          data-slot="dropdown-menu-content"
          className={cn(FLOATING_SURFACE, FLOATING_LIST_SIZE, "p-1.5", className)}
          {...props}
        />
      </KitMenu.Positioner>
    </KitMenu.Portal>
  );
}

export function DropdownMenuGroup(props: PartProps<typeof KitMenu.Group>) {
  return <KitMenu.Group data-slot="dropdown-menu-group" {...props} />;
}

export function DropdownMenuItem({
  className,
  variant = "default",
  inset = false,
  ...props
}: PartProps<typeof KitMenu.Item> & { readonly variant?: "default" | "destructive"; readonly inset?: boolean }) {
  return (
    <KitMenu.Item
      data-slot="dropdown-menu-item"
      data-variant={variant}
      data-inset={inset || undefined}
      className={cn(
        FLOATING_ITEM,
        // Indented by the width of an icon and its gap.
        "data-inset:ps-9.5 data-[variant=destructive]:text-destructive",
        "data-[variant=destructive]:data-highlighted:bg-destructive-surface data-[variant=destructive]:data-highlighted:text-destructive",
        className,
      )}
      {...props}
    />
  );
}

export function DropdownMenuSeparator({ className, ...props }: PartProps<typeof KitMenu.Separator>) {
  return (
    <KitMenu.Separator
      data-slot="dropdown-menu-separator"
      className={cn("-mx-1.5 my-1.5 h-px bg-border", className)}
      {...props}
    />
  );
}
