import { toUnit, unitDigits } from "#pattern/export/units.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { ltr } from "#pattern/strings/lookup.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import type { SheetView } from "#ui/builder/canvas/sheet-view.ts";
import { setPressed, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { initWheelMenu } from "#ui/builder/panels/wheel-menu.ts";
import type { Refs } from "#ui/builder/shell/shell.ts";
import { unitLabel } from "#ui/builder/units.ts";

/** Joins the floating toolbar to the view. */
export function initViewControls(inst: Inst, view: SheetView, { toolSelect, toolHand, zoomLbl, wheelBtn }: Refs): void {
  const { store } = inst;
  keepClearOfToolbar(inst, view);
  if (zoomLbl) view.onZoom = (scale) => setText(zoomLbl, `${Math.round(scale * 100)}%`);
  if (toolSelect) inst.on(toolSelect, "click", () => view.setTool("select"));
  if (toolHand) inst.on(toolHand, "click", () => view.setTool("hand"));
  view.onTool = (tool) => {
    setPressed(toolSelect, tool === "select");
    setPressed(toolHand, tool === "hand");
  };
  if (!wheelBtn) return;
  initWheelMenu(inst, wheelBtn, {
    get: () => view.wheelMode,
    set(mode) {
      view.wheelMode = store.prefs.wheel = mode;
      store.savePrefs();
    },
  });
}

function keepClearOfToolbar(inst: Inst, view: SheetView): void {
  const bar = inst.q(".floatbar");
  if (!bar) return;
  const measure = () =>
    view.setCovered([{ x: bar.offsetLeft, y: bar.offsetTop, w: bar.offsetWidth, h: bar.offsetHeight }]);
  for (const element of [bar, bar.parentElement ?? bar]) inst.observeResize(element, measure);
}

/** Writes the pointer's place on the sheet into the status line. */
export function showCursor(label: HTMLElement | undefined, mm: Point | null, unit: TappeUnit): void {
  const figure = (length: number) => toUnit(length, unit).toFixed(unitDigits(unit) + 1);
  if (label) setText(label, mm ? `${ltr(`x ${figure(mm.x)}   y ${figure(mm.y)}`)} ${unitLabel(unit)}` : " ");
}
