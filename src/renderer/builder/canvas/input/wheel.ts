import { refreshHover } from "#ui/builder/canvas/input/hover.ts";
import { sampleOf } from "#ui/builder/canvas/input/pointer-sample.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import type { WheelMode } from "#ui/builder/store/prefs.ts";

const LINE_PX = 16;
/** In pixels of the screen. */
const MIN_NOTCH_PX = 50;
const NOTCH_ZOOM = 0.0016;
const PINCH_ZOOM = 0.01;
/**
 * A fast trackpad swipe sends deltas that look like wheel notches. For this long after a small delta they count as a
 * trackpad's.
 */
const TRACKPAD_MEMORY_MS = 800;

interface WheelSettings {
  readonly wheelMode: WheelMode;
  readonly onTrackpad?: () => void;
}

/** `settings` is read at every event. */
export function listenToWheel(
  state: ViewState,
  canvas: HTMLElement,
  settings: WheelSettings,
  signal: AbortSignal,
): void {
  const { viewport } = state;
  let lastTrackpadAt = -Infinity;

  function turn(event: WheelEvent): void {
    event.preventDefault();
    const { wheelMode } = settings;
    const pointer = sampleOf(canvas, event);
    const pixels = [1, LINE_PX, viewport.size.height][event.deltaMode] ?? 1;
    const [dx, dy] = [event.deltaX * pixels, event.deltaY * pixels];
    const notched = event.deltaMode !== 0 || (dx === 0 && isNotch(dy));
    if (!notched) {
      lastTrackpadAt = event.timeStamp;
      if (wheelMode === "auto" && !pointer.command) settings.onTrackpad?.();
    }
    const isMouse = notched && event.timeStamp - lastTrackpadAt > TRACKPAD_MEMORY_MS;
    const zooms = wheelMode === "zoom" || (wheelMode === "auto" && isMouse);

    // A pinch on a trackpad arrives as a wheel with Ctrl.
    if (pointer.command) viewport.zoomBy(Math.exp(-dy * (notched ? NOTCH_ZOOM : PINCH_ZOOM)), pointer);
    else if (zooms && !pointer.shift) viewport.zoomBy(Math.exp(-dy * NOTCH_ZOOM), pointer);
    else if (pointer.shift && dx === 0) viewport.panBy(-dy, 0);
    else viewport.panBy(-dx, -dy);
    refreshHover(state);
  }

  canvas.addEventListener("wheel", turn, { passive: false, signal });
}

/** Windows divides a notch by the display's scaling: at 150 % its 100 pixels arrive as 66.67. */
function isNotch(dy: number): boolean {
  const onScreen = Math.abs(dy) * (devicePixelRatio || 1);
  return onScreen >= MIN_NOTCH_PX && Math.abs(onScreen - Math.round(onScreen)) < 0.01;
}
