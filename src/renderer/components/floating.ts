/** The surface and the opening animation that all popups share. */
export const FLOATING_SURFACE = [
  "origin-(--transform-origin) rounded-card border bg-popover text-sm text-popover-foreground shadow-float outline-none",
  "transition-[opacity,translate] duration-(--motion-float) ease-(--motion-ease)",
  "data-starting-style:opacity-0 data-ending-style:opacity-0",
  "data-[side=bottom]:data-starting-style:-translate-y-1 data-[side=top]:data-starting-style:translate-y-1",
  "data-[side=left]:data-starting-style:translate-x-1 data-[side=right]:data-starting-style:-translate-x-1",
].join(" ");

/** A row of a popup list, highlighted on hover and by the arrow keys. */
export const FLOATING_ITEM = [
  "relative flex min-h-9 w-full items-center gap-field rounded-control px-2.5 py-tight outline-none select-none",
  "data-highlighted:bg-accent data-highlighted:text-accent-foreground",
  "data-disabled:pointer-events-none data-disabled:opacity-48",
  "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
].join(" ");

/** At least as wide as its trigger, and never taller than the available space. */
export const FLOATING_LIST_SIZE =
  "max-h-(--available-height) min-w-(--anchor-width) max-w-[min(20rem,calc(100vw-2rem))] overflow-y-auto overscroll-contain";

export interface Placement {
  readonly side?: "top" | "bottom" | "left" | "right" | "inline-start" | "inline-end";
  readonly sideOffset?: number;
  readonly align?: "start" | "center" | "end";
  readonly alignOffset?: number;
}

/**
 * A `ref` for the control that opens a popup. It gets the focus back as soon as the popup closes: Base UI waits until the
 * popup has faded out, and a key pressed meanwhile would choose from it once more or leave the dialog.
 */
export function regainFocus(trigger: HTMLElement | null): (() => void) | undefined {
  if (!trigger) return undefined;
  const observer = new MutationObserver(() => {
    const isClosed = !trigger.hasAttribute("data-popup-open");
    if (isClosed && document.activeElement?.closest("[data-closed]")) trigger.focus({ preventScroll: true });
  });
  observer.observe(trigger, { attributeFilter: ["data-popup-open"] });
  return () => observer.disconnect();
}
