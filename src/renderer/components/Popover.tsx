import { Popover as KitPopover } from "@base-ui/react/popover";
import type { ComponentProps, ReactNode, RefObject } from "react";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { FLOATING_SURFACE, type Placement, regainFocus } from "#ui/components/floating.ts";

/** A press beside it only closes it, as beside a list: on a touch screen it opened the order that lay there. */
export function Popover(props: KitPopover.Root.Props) {
  return <KitPopover.Root modal {...props} />;
}

export function PopoverTrigger(props: PartProps<typeof KitPopover.Trigger>) {
  return <KitPopover.Trigger ref={regainFocus} data-slot="popover-trigger" {...props} />;
}

export function PopoverContent({
  className,
  side = "bottom",
  sideOffset = 4,
  align = "center",
  alignOffset = 0,
  ...props
}: PartProps<typeof KitPopover.Popup> & Placement) {
  return (
    // At the window's top: below the page's end, its first focus would scroll the page.
    <KitPopover.Portal className="fixed inset-x-0 top-0 z-50">
      {/* Where neither side has room for all of it, it covers its trigger: `sticky` keeps it in the window. */}
      <KitPopover.Positioner sticky className="z-50" {...{ side, sideOffset, align, alignOffset }}>
        <KitPopover.Popup
          data-slot="popover-content"
          className={cn(FLOATING_SURFACE, "flex w-72 flex-col gap-2.5 p-field", className)}
          {...props}
        />
      </KitPopover.Positioner>
    </KitPopover.Portal>
  );
}

interface FloatingResultsProps {
  /** An element around the search box. The results are added to it, so that the Tab key reaches them next. */
  readonly anchor: RefObject<HTMLElement | null>;
  readonly children: ReactNode;
}

/** What a search finds, over the page: in its flow, each letter would move what stands below. Takes no focus by itself. */
export const FloatingResults = ({ anchor, children }: FloatingResultsProps) => (
  <KitPopover.Root open>
    <KitPopover.Portal container={anchor}>
      <KitPopover.Positioner
        anchor={anchor}
        positionMethod="fixed"
        align="start"
        sideOffset={4}
        collisionAvoidance={{ side: "none", align: "none" }}
        className={cn(FLOATING_SURFACE, "z-50 flex max-h-(--available-height) w-(--anchor-width) flex-col")}
        // A press on the scroll bar leaves the focus in the box.
        onMouseDown={(event) => event.preventDefault()}
      >
        {children}
      </KitPopover.Positioner>
    </KitPopover.Portal>
  </KitPopover.Root>
);

export function PopoverHeader({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="popover-header" className={cn("flex flex-col gap-tight", className)} {...props} />;
}

export function PopoverTitle({ className, ...props }: PartProps<typeof KitPopover.Title>) {
  return <KitPopover.Title data-slot="popover-title" className={cn("font-label", className)} {...props} />;
}

export function PopoverDescription({ className, ...props }: PartProps<typeof KitPopover.Description>) {
  return (
    <KitPopover.Description
      data-slot="popover-description"
      className={cn("text-muted-foreground", className)}
      {...props}
    />
  );
}
