import type { KeyboardEvent } from "react";

const STEPS: Readonly<Partial<Record<string, readonly [x: number, y: number]>>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * Arrow keys move the focus to the nearest button in their direction, so that a grid needs only one tab stop. It goes by
 * where the buttons are drawn, which suits both reading directions, wrapping and gaps.
 */
export function moveThroughGrid(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  if (!step || event.ctrlKey || event.altKey || event.metaKey || !(event.target instanceof HTMLButtonElement)) return;
  event.preventDefault();
  const [stepX, stepY] = step;
  const from = event.target.getBoundingClientRect();
  const ahead = [...event.currentTarget.querySelectorAll("button")].flatMap((button) => {
    const { x, y } = button.getBoundingClientRect();
    const along = (x - from.x) * stepX + (y - from.y) * stepY;
    const aside = Math.abs((x - from.x) * stepY + (y - from.y) * stepX);
    return along > 1 ? { button, distance: along + aside * 100 } : [];
  });
  ahead.toSorted((a, b) => a.distance - b.distance)[0]?.button.focus();
}
