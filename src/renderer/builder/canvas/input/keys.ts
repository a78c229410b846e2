import { restingCursor } from "#ui/builder/canvas/input/hover.ts";
import { isCount, snapKnob } from "#ui/builder/canvas/snapping.ts";
import type { Tool } from "#ui/builder/canvas/view-contract.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import type { SheetViewEnv } from "#ui/builder/env/view-env.ts";
import { snapStepMm } from "#ui/builder/units.ts";

const ZOOM_KEYS: Readonly<Record<string, number>> = { "+": 1.25, "=": 1.25, "-": 0.8, _: 0.8 };
const TOOL_KEYS: Readonly<Record<string, Tool>> = { KeyH: "hand", KeyV: "select" };

interface Arrow {
  readonly axis: "x" | "y";
  readonly sign: 1 | -1;
}

const ARROWS: Readonly<Record<string, Arrow>> = {
  ArrowLeft: { axis: "x", sign: -1 },
  ArrowRight: { axis: "x", sign: 1 },
  ArrowUp: { axis: "y", sign: -1 },
  ArrowDown: { axis: "y", sign: 1 },
};

interface KeyCommands {
  fit(): void;
  setTool(tool: Tool): void;
}

export function listenToKeys(
  state: ViewState,
  canvas: HTMLElement,
  env: SheetViewEnv,
  commands: KeyCommands,
  signal: AbortSignal,
): void {
  function keydown(event: KeyboardEvent): void {
    const [target] = event.composedPath();
    if (signal.aborted || hasOwnKeys(target) || event.ctrlKey || event.metaKey || event.altKey) return;
    const { key, code, shiftKey } = event;
    const [zoom, tool, arrow] = [ZOOM_KEYS[key], TOOL_KEYS[code], ARROWS[key]];
    if (code === "Space" && (target === canvas || state.cursor)) {
      event.preventDefault();
      holdSpace(true);
    } else if (key.toLowerCase() === "f" || code === "KeyF") commands.fit();
    else if (zoom) state.viewport.zoomBy(zoom);
    else if (env.modalOpen()) return;
    else if (tool) commands.setTool(tool);
    // On a tile of the strips panel the arrows scroll the list, and must not resize the piece meanwhile.
    else if (!isOnNoControl(target)) return;
    else if (key === "Enter") {
      event.preventDefault();
      state.events.drill?.(shiftKey ? "out" : "in");
    } else if (arrow && nudge(state, arrow, shiftKey)) event.preventDefault();
  }

  function isOnNoControl(target: EventTarget | undefined): boolean {
    return !(target instanceof Element) || target === document.body || target.contains(canvas);
  }

  function holdSpace(held: boolean): void {
    if (state.spaceHeld === held) return;
    state.spaceHeld = held;
    if (!state.gesture) state.setCursorStyle(held ? "grab" : restingCursor(state));
  }

  env.keydown(keydown);
  env.keyup(({ code }) => {
    if (code === "Space") holdSpace(false);
  });
  // The key-up event goes to the newly focused element, so it would be missed.
  canvas.addEventListener("blur", () => holdSpace(false), { signal });
}

const hasOwnKeys = (target: EventTarget | undefined): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches("input, textarea, select, button, summary"));

/** Moves a knob of the active piece by one step, as an undo step of its own. Returns whether the key was taken. */
function nudge({ scene, readOnly, events, lastHandles }: ViewState, { axis, sign }: Arrow, fine: boolean): boolean {
  const frame = scene?.activeFrame;
  if (readOnly || !scene || !frame || frame.handles.length === 0) return false;
  if (scene.isLocked(frame.id)) {
    events.lockedTry?.(frame.id);
    return true;
  }
  const onAxis = frame.handles.filter((handle) => handle.axis === axis);
  const handle = onAxis.find(({ id }) => id === lastHandles.get(frame.id)) ?? onAxis[0];
  if (!handle) return false;

  const { paramKey, factor } = handle;
  const step = snapStepMm(scene.data.unit, fine);
  const current = scene.paramValue(paramKey);
  const change = sign * (isCount(paramKey) ? Math.sign(factor) : step * factor);
  // No snapping to the yoke here: its range is larger than one step, so the pocket could never be moved away.
  const next = snapKnob(paramKey, current + change, step, scene.data.state.params, 0);
  lastHandles.set(frame.id, handle.id);
  if (next !== current) events.paramDrag(paramKey, next, true);
  return true;
}
