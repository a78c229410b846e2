/*
 * The parts that make up a sidebar, and the `main` area beside it. They hold no state: whether the
 * sidebar is collapsed, and the function that toggles it, come from `useSidebar`. Most of the
 * looks follow through CSS instead, from `data-side` and `data-collapsible` on an ancestor with
 * the class `group/sidebar`. `SidebarContent` is also the size container by whose height labels
 * and menu buttons shrink.
 */
import { mergeProps } from "@base-ui/react/merge-props";
import { useRender } from "@base-ui/react/use-render";
import { cva, type VariantProps } from "class-variance-authority";
import PanelLeft from "lucide-react/icons/panel-left";
import type { ComponentProps } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { useSidebar } from "#ui/components/SidebarFrame.tsx";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/components/Tooltip.tsx";

/**
 * `onClick` is taken out of the props, because in the later spread it would replace the toggling.
 */
export function SidebarTrigger({ onClick, ...props }: ComponentProps<typeof Button>) {
  const { toggleSidebar } = useSidebar();
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      data-slot="sidebar-trigger"
      data-sidebar="trigger"
      onClick={(event) => {
        // The caller's handler runs first. The toggling follows even if that handler prevents the
        // event's default.
        onClick?.(event);
        toggleSidebar();
      }}
      {...props}
    >
      <PanelLeft className="mirrored" />
      <span className="sr-only">Toggle Sidebar</span>
    </Button>
  );
}

/** A clickable strip along the sidebar's inner edge. Keyboard users have the trigger button instead. */
export function SidebarRail({ className, ...props }: ComponentProps<"button">) {
  // Half of the strip's width lies outside the sidebar, so it can be grabbed from both sides of
  // the edge. Windows below the `sm` width do not show it.
  const { toggleSidebar } = useSidebar();
  return (
    <button
      type="button"
      data-slot="sidebar-rail"
      data-sidebar="rail"
      aria-label="Toggle Sidebar"
      title="Toggle Sidebar"
      tabIndex={-1}
      onClick={toggleSidebar}
      className={cn(
        "absolute inset-y-0 z-20 hidden w-4 cursor-ew-resize! sm:block",
        "group-data-[side=left]/sidebar:-right-2 group-data-[side=right]/sidebar:-left-2",
        "after:absolute after:inset-y-0 after:left-1/2 after:w-0.5 hover:after:bg-sidebar-border",
        className,
      )}
      {...props}
    />
  );
}

/**
 * `min-w-0` lets it become narrower than its content; otherwise a wide table would push the layout
 * out of the window.
 */
export function SidebarInset({ className, ...props }: ComponentProps<"main">) {
  return <main data-slot="sidebar-inset" className={cn("flex min-w-0 flex-1 flex-col", className)} {...props} />;
}

/**
 * In a flex column, header and footer keep the height of their entries, while `SidebarContent`
 * takes the rest and scrolls.
 */
export function SidebarHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="sidebar-header"
      data-sidebar="header"
      className={cn("flex flex-col gap-near p-near", className)}
      {...props}
    />
  );
}

/**
 * In a low window its entries stand closer, so that the last ones are in sight. Where that does not do, it fades at its end
 * instead of having a scrollbar.
 */
export function SidebarContent({ className, ...props }: ComponentProps<"div">) {
  // As a size container it cannot get its height from its entries, so `flex-1` has to supply it.
  // The padding at the end is as high as the fade, 1rem, and `scroll-pb-4` repeats it for
  // scrolling, so an entry that gets the focus stops above the fade.
  return (
    <div
      data-slot="sidebar-content"
      data-sidebar="content"
      className={cn(
        "@container-size flex min-h-0 flex-1 scroll-pb-4 flex-col overflow-x-hidden overflow-y-auto pb-4 [scrollbar-width:none]",
        "mask-linear-[to_top,transparent,black_1rem]",
        className,
      )}
      {...props}
    />
  );
}

export function SidebarFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="sidebar-footer"
      data-sidebar="footer"
      className={cn("flex flex-col gap-near p-near", className)}
      {...props}
    />
  );
}

export function SidebarGroup({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="sidebar-group"
      data-sidebar="group"
      className={cn("flex w-full min-w-0 flex-col p-near", className)}
      {...props}
    />
  );
}

/**
 * `render` lets the caller put another element in place of the `div`. The height is 4% of the
 * container's, at most 2rem: with 16px to the rem, 600px give 24px, and from 800px on it stays at
 * 32px.
 */
export function SidebarGroupLabel({ className, render, ...props }: useRender.ComponentProps<"div">) {
  // `useRender` turns the entries of `state` into `data-` attributes, here `data-slot` and
  // `data-sidebar`.
  return useRender({
    defaultTagName: "div",
    render,
    state: { slot: "sidebar-group-label", sidebar: "group-label" },
    props: mergeProps<"div">(
      {
        className: cn(
          "flex h-[min(4cqh,2rem)] shrink-0 items-center px-near text-2xs whitespace-nowrap text-sidebar-muted",
          "transition-[height,opacity] duration-(--motion-panel)",
          // When collapsed it is invisible but overlaps its neighbours, which must stay clickable.
          "group-data-[collapsible=icon]/sidebar:h-0 group-data-[collapsible=icon]/sidebar:opacity-0",
          "group-data-[collapsible=icon]/sidebar:pointer-events-none",
          className,
        ),
      },
      props,
    ),
  });
}

export function SidebarGroupContent({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="sidebar-group-content"
      data-sidebar="group-content"
      className={cn("w-full", className)}
      {...props}
    />
  );
}

export function SidebarMenu({ className, ...props }: ComponentProps<"ul">) {
  return (
    <ul
      data-slot="sidebar-menu"
      data-sidebar="menu"
      className={cn("flex w-full min-w-0 flex-col gap-px", className)}
      {...props}
    />
  );
}

/**
 * `relative`, so that something placed absolutely inside is positioned by its own entry.
 */
export function SidebarMenuItem({ className, ...props }: ComponentProps<"li">) {
  return <li data-slot="sidebar-menu-item" data-sidebar="menu-item" className={cn("relative", className)} {...props} />;
}

/**
 * The default height is 5% of the container's, between 1.4rem and 2rem. With 16px to the rem, a
 * container of 500px gives 25px; below 448px it stays at 22.4px, above 640px at 32px. The
 * collapsed styles need their `!` to win over the width and padding set otherwise.
 */
const sidebarMenuButtonVariants = cva(
  [
    "flex w-full items-center gap-field overflow-hidden rounded-control px-2.5 text-start whitespace-nowrap",
    "text-sidebar-foreground transition-[width,height,padding,background-color] duration-(--motion-press)",
    "hover:bg-sidebar-accent/55 disabled:pointer-events-none disabled:opacity-48",
    "data-active:bg-sidebar-accent data-active:font-title data-active:text-sidebar-accent-foreground",
    "[&>span:last-child]:truncate [&>svg]:size-4.5 [&>svg]:shrink-0 [&>svg]:stroke-[1.75]",
    "[&>svg]:text-sidebar-muted data-active:[&>svg]:text-inherit",
    // When collapsed only the icon is visible; the text remains the accessible name.
    "group-data-[collapsible=icon]/sidebar:mx-auto group-data-[collapsible=icon]/sidebar:w-8!",
    "group-data-[collapsible=icon]/sidebar:justify-center group-data-[collapsible=icon]/sidebar:p-near!",
    "group-data-[collapsible=icon]/sidebar:[&>svg~*]:sr-only",
  ],
  {
    variants: {
      variant: { default: "", outline: "bg-sidebar inset-ring inset-ring-sidebar-border" },
      size: {
        default: "h-[clamp(1.4rem,5cqh,2rem)] text-sm",
        sm: "h-7 text-xs",
        lg: "h-12 text-sm group-data-[collapsible=icon]/sidebar:h-8 group-data-[collapsible=icon]/sidebar:p-0!",
      },
    },
    defaultVariants: { variant: "default", size: "default" },
  },
);

interface SidebarMenuButtonProps
  extends useRender.ComponentProps<"button">, VariantProps<typeof sidebarMenuButtonVariants> {
  /**
   * Becomes the attribute `data-active`, which the styles above respond to; it is left out when
   * false.
   */
  readonly isActive?: boolean;
  /** Shown while the sidebar is collapsed to icons. */
  readonly tooltip?: string | ComponentProps<typeof TooltipContent> | undefined;
}

/**
 * Builds one button element, whether or not there is a tooltip, and adds the tooltip around it
 * only when one is given.
 */
export function SidebarMenuButton({
  className,
  render,
  isActive = false,
  variant = "default",
  size = "default",
  tooltip,
  ...props
}: SidebarMenuButtonProps) {
  const { state, isMobile } = useSidebar();
  // With a tooltip, the rendered element is a `TooltipTrigger`, which in turn renders the caller's
  // element or a plain button. Styles, state and trigger behaviour so end up on a single element
  // instead of a button inside a button.
  const button = useRender({
    defaultTagName: "button",
    render: tooltip === undefined ? render : <TooltipTrigger render={render ?? <button type="button" />} />,
    state: { slot: "sidebar-menu-button", sidebar: "menu-button", size, active: isActive },
    props: mergeProps<"button">({ className: cn(sidebarMenuButtonVariants({ variant, size }), className) }, props),
  });
  // Comes after the hooks, which have to run in the same order in every render.
  if (tooltip === undefined) return button;
  // The trigger has to be inside `Tooltip` to open it. A string becomes the tooltip's content; an
  // object is spread last, so it can also replace the side, the alignment and `hidden`.
  return (
    <Tooltip>
      {button}
      <TooltipContent
        // Away from the rail: on the right in a left-to-right page, on the left otherwise.
        side="inline-end"
        align="center"
        hidden={state !== "collapsed" || isMobile}
        {...(typeof tooltip === "string" ? { children: tooltip } : tooltip)}
      />
    </Tooltip>
  );
}
