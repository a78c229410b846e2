import { t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";

/** Served by keyboard.ts, the canvas and the panel fold. The keys read the same in every language. */
const SHORTCUTS: readonly (readonly [keys: string, textKey: string])[] = [
  ["Ctrl + K", "keys.frames"],
  ["Ctrl + Z", "keys.undo"],
  ["Ctrl + Shift + Z", "keys.redo"],
  ["Ctrl + E", "keys.export"],
  ["Ctrl + [", "keys.foldStrips"],
  ["Ctrl + ]", "keys.foldInsp"],
  ["Ctrl + \\", "keys.foldBoth"],
  ["Click", "keys.clickLevels"],
  ["Ctrl + Click", "keys.deepClick"],
  ["Shift + Click", "keys.pickMore"],
  ["Enter", "keys.drill"],
  ["Shift + Enter", "keys.drillOut"],
  ["Esc", "keys.deselect"],
  ["0 – 9", "keys.frameNum"],
  ["Drag", "keys.dragKnob"],
  ["Drag", "keys.dragPocket"],
  ["H", "keys.hand"],
  ["V", "keys.select"],
  ["Space + Drag", "keys.panSpace"],
  ["Ctrl + Wheel", "keys.zoomWheel"],
  ["Scroll", "keys.scroll"],
  ["F", "keys.fit"],
  ["O", "keys.outlines"],
  ["L", "keys.links"],
  ["Ctrl + Shift + L", "keys.lock"],
  ["Alt + Drop", "keys.dropOne"],
  ["Delete", "keys.clearLane"],
  ["?", "keys.list"],
];

export function toggleShortcuts(inst: Inst): void {
  if (inst.closeDialog("shortcuts")) return;
  const rows = SHORTCUTS.map(([keys, textKey]) =>
    h("div", null, h("dt", null, keyCaps(keys)), h("dd", null, t(textKey))),
  );
  inst.openDialog("shortcuts", t("keys.title"), "small-dlg keys-dlg").body.append(h("dl", { class: "keys" }, ...rows));
}

const keyCaps = (keys: string) =>
  h("span", { dir: "ltr" }, ...keys.split(" + ").flatMap((key, index) => [index > 0 && " + ", h("kbd", null, key)]));
