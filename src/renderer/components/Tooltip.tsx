import { Tooltip as KitTooltip } from "@base-ui/react/tooltip";
import { cn, type PartProps } from "#ui/components/cn.ts";
import type { Placement } from "#ui/components/floating.ts";

export function Tooltip(props: KitTooltip.Root.Props) {
  return <KitTooltip.Root {...props} />;
}

export function TooltipTrigger(props: PartProps<typeof KitTooltip.Trigger>) {
  return <KitTooltip.Trigger data-slot="tooltip-trigger" {...props} />;
}

export function TooltipContent({
  className,
  children,
  side = "top",
  sideOffset = 4,
  align = "center",
  alignOffset = 0,
  hidden,
  ...props
}: PartProps<typeof KitTooltip.Popup> & Placement) {
  return (
    <KitTooltip.Portal>
      <KitTooltip.Positioner className="z-50" {...{ side, sideOffset, align, alignOffset }}>
        <KitTooltip.Popup
          data-slot="tooltip-content"
          hidden={hidden}
          className={cn(
            "flex w-fit max-w-80 items-center gap-near rounded-control bg-foreground px-2.5 py-1.25 text-xs text-background",
            "transition-opacity duration-(--motion-float) data-starting-style:opacity-0 data-ending-style:opacity-0",
            "has-data-[slot=kbd]:pe-1.25 **:data-[slot=kbd]:bg-background/20 **:data-[slot=kbd]:text-background",
            hidden && "hidden",
            className,
          )}
          {...props}
        >
          {children}
          <KitTooltip.Arrow className="size-2.5 data-[side=bottom]:-top-1 data-[side=inline-end]:-start-1 data-[side=inline-start]:-end-1 data-[side=left]:-right-1 data-[side=right]:-left-1 data-[side=top]:-bottom-1">
            <span className="block size-full rotate-45 rounded-[2px] bg-foreground" />
          </KitTooltip.Arrow>
        </KitTooltip.Popup>
      </KitTooltip.Positioner>
    </KitTooltip.Portal>
  );
}
