import type { PointerSample } from "#ui/builder/canvas/gestures/gesture.ts";

export function sampleOf(canvas: HTMLElement, event: MouseEvent): PointerSample {
  const { left, top } = canvas.getBoundingClientRect();
  return {
    x: event.clientX - left,
    y: event.clientY - top,
    shift: event.shiftKey,
    command: event.ctrlKey || event.metaKey,
  };
}
