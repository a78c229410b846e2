import { expect, it } from "vitest";
import { tileOf } from "#pattern/testing/sheets.ts";
import { createInspector } from "#ui/builder/inspector/inspector.ts";
import type { GarmentRules } from "#ui/builder/store/design.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";
import { Thumbs } from "#ui/builder/thumbs/thumbs.ts";

function open(init: Parameters<typeof anInstance>[0] = {}) {
  const inst = anInstance(init);
  const panel = inst.wrapper.appendChild(document.createElement("div"));
  const inspector = createInspector(panel, {
    inst,
    thumbs: new Thumbs(inst),
    zoomToFrame() {},
    frames: () => undefined,
  });
  const sizeBox = (key: string) =>
    panel.querySelector<HTMLInputElement>(`[data-param=${key}] input[inputmode=decimal]`) as HTMLInputElement;
  return { inst, inspector, store: inst.store, wrapper: inst.wrapper, sizeBox };
}

it("locks and unlocks a size as soon as another answer decides it", () => {
  const { inspector, store, sizeBox } = open();
  let why: string | undefined;
  Object.assign(store, { garment: { whyFixed: () => why, isAnswered: () => false } satisfies Partial<GarmentRules> });
  store.selectFrame("jeeg");
  const states = [undefined, "“Size” decides", undefined].map((next) => {
    why = next;
    inspector.render();
    return sizeBox("jeegWidth").readOnly;
  });
  expect(states).toEqual([false, true, false]);
});

it("reports a text that is no size when another piece is selected, and when the builder closes", () => {
  const unread: string[] = [];
  const { inst, inspector, store, sizeBox } = open({ onUnreadSize: (text) => void unread.push(text) });
  for (const [frame, key] of [
    ["jeeg", "jeegWidth"],
    ["pendul", "pendulLength"],
  ] as const) {
    store.selectFrame(frame);
    inspector.render();
    const box = sizeBox(key);
    box.value = `${frame} 5oo`;
    box.dispatchEvent(new Event("change"));
  }
  expect(unread).toEqual(["jeeg 5oo"]);
  inst.dispose();
  expect(unread).toEqual(["jeeg 5oo", "pendul 5oo"]);
});

it("shows a strip as it is now drawn, when only its picture has changed", () => {
  const { inspector, store, wrapper } = open();
  const lane = store.items[0]!;
  store.assign(lane.id, "a");
  store.selectLane(lane.id);
  const widths = [10, 20].map((width) => {
    store.baseTiles = [{ ...tileOf("a", 10, "M0 0L9 9Z"), widthUnits: width }];
    store.emit();
    inspector.render();
    return wrapper.querySelector<HTMLElement>(".tile-thumb")?.style.width;
  });
  expect(widths).toEqual(["14px", "27px"]);
});
