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
