import { expect, it } from "vitest";
import { setLang } from "#pattern/strings/lookup.ts";
import { PARAM_BY_KEY } from "#pattern/template/params.ts";
import type { View } from "#ui/builder/inspector/context.ts";
import { sizeRow } from "#ui/builder/inspector/size-row.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";

function rowOf(key: string, readOnly = false) {
  const inst = anInstance({ readOnly });
  const { store } = inst;
  const view = { inst, store, live: [] } as Partial<View> as View;
  return { store, show: () => inst.wrapper.appendChild(sizeRow(view, PARAM_BY_KEY.get(key)!)) };
}

it("puts the slider back when the piece was locked after the row was built", () => {
  const { store, show } = rowOf("jeegWidth");
  const slider = show().querySelector<HTMLInputElement>("[type=range]")!;
  store.setLock("jeeg", true);
  slider.value = "700";
  for (const type of ["input", "change"]) slider.dispatchEvent(new Event(type));
  expect([store.state.params.jeegWidth, slider.value]).toEqual([560, "560"]);
});

it("shows a viewer a negative size with its sign in front, also in Persian", () => {
  const { store, show } = rowOf("flankOffsetX", true);
  store.loadDesign({ params: { flankOffsetX: -30 } }, false, true);
  setLang("fa");
  expect(show().querySelector("b")?.textContent).toBe("\u2066-30\u2069 میلی‌متر");
});

it("takes a size below zero, and an arrow key starts from what was just typed", () => {
  const { store, show } = rowOf("jeegLaneGap");
  const field = show().querySelector<HTMLInputElement>("[type=text]")!;
  const type = (text: string, event: Event) => {
    field.value = text;
    field.dispatchEvent(event);
    return [store.state.params.jeegLaneGap, field.value];
  };
  expect(type("-3.5", new Event("change"))).toEqual([-3.5, "-3.5"]);
  expect(type("-9", new Event("change"))).toEqual([-5, "-5"]);
  expect(type("7", new KeyboardEvent("keydown", { key: "ArrowUp" }))).toEqual([8, "8"]);
  expect(type("7 or 8", new KeyboardEvent("keydown", { key: "ArrowUp" }))).toEqual([8, "7 or 8"]);
});
