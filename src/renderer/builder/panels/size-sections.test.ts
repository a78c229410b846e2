/*
 * Drives the wajab and sheet sections through their rendered fields, sliders and chips. `open`
 * loads a design, builds both sections in one wrapper and runs their live updates after every
 * change of the store, so a test can act on one control and read the result from the store,
 * another field or the warning. The search for a fitting size is spied on but keeps its real
 * behaviour, so one test can count its runs.
 */
import { expect, it, vi } from "vitest";
import { sheetOverhang } from "#pattern/template/overhang.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { shrinkToFitWajab } from "#pattern/template/shrink-to-fit.ts";
import { h } from "#ui/builder/dom.ts";
import type { LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { sheetSection, wajabSection } from "#ui/builder/panels/size-sections.ts";
import type { GarmentRules } from "#ui/builder/store/design.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";

vi.mock(import("#pattern/template/shrink-to-fit.ts"), { spy: true });

function open(params: ParamMap = {}, locked: string[] = [], garment?: Partial<GarmentRules>) {
  const inst = anInstance();
  const { store } = inst;
  // Set before the sections are built, because they ask the garment's rules only then.
  Object.assign(store, { garment });
  store.loadDesign({ params, locked }, false);
  const live: LiveUpdates = [];
  const context = { inst, store, toast: inst.toast, fit() {}, sizeRow: () => h("div") };
  inst.wrapper.append(wajabSection(context, live), sheetSection(context, live, "cm"));
  // The sections only add their updates to `live`; running them is left to whoever built them.
  store.subscribe(() => live.forEach((update) => update()));
  const field = (name: string) => inst.q(`#${inst.uid(name)}`) as HTMLInputElement;
  return {
    store,
    field,
    button: (text: string) => inst.qa("button").find(({ textContent }) => textContent === text) as HTMLButtonElement,
    text: () => inst.wrapper.textContent,
    warning: () => inst.q(".warn:not([hidden]) p")?.textContent,
    enter: (name: string, value: string, event = "change") => {
      // Setting `value` from code fires no event, so the one the control listens for is sent by
      // hand.
      field(name).value = value;
      field(name).dispatchEvent(new Event(event));
      return field(name).value;
    },
  };
}

it("shows a typed size as the store clamped it, and leaves a field alone during typing", () => {
  const { store, enter, field } = open({ sheetMode: 1 });
  // An emptied field puts the stored 150.5 back, and 999 ends at the limit of 300 cm, stored as
  // 3000 mm.
  expect(["150.5", "", "999"].map((text) => enter("p-sheetWidth", text))).toEqual(["150.5", "150.5", "300"]);
  expect([store.state.params.sheetWidth, enter("p-wajab", "4.1")]).toEqual([3000, "4"]);
  field("p-wajab").focus();
  enter("p-wajab", "3.", "input");
  const typed = field("p-wajab").value;
  // The focused field skips its live update, so the unfinished text outlasts the new size.
  store.setWajab(6);
  expect(field("p-wajab").value).toBe(typed);
});

it("locks the size of the whole set where only an answer can change it, and says which", () => {
  const { field, button, text } = open({}, [], {
    whyFixed: (key) => (key === "wajab" ? "“Size” decides" : undefined),
    isAnswered: (key) => key === "wajab",
  });
  expect([field("wajab-slider").disabled, field("p-wajab").readOnly, button("4 wajab").disabled]).toEqual([
    true,
    true,
    true,
  ]);
  expect(text()).toContain("“Size” decides");
});

it.each([
  ["Escape takes back what was typed", "Escape", true],
  ["Enter ends the typing", "Enter", false],
])("in the field of a size, %s", (_, key, keepsFocus) => {
  const { field } = open({ sheetMode: 1 });
  const width = field("p-sheetWidth");
  width.focus();
  width.value = "9";
  width.dispatchEvent(new KeyboardEvent("keydown", { key }));
  // The 9 is not written to the store: Escape shows the stored width again, and Enter moves the
  // focus to the wrapper, where the field's blur does the same.
  expect([width.value, width.matches(":focus")]).toEqual(["112", keepsFocus]);
});

it("can undo a slide that ends where it began, since it has replaced the sizes set by hand", () => {
  const { store, enter } = open({ jeegWidth: 600 });
  enter("wajab-slider", "5.25", "input");
  enter("wajab-slider", "5", "input");
  // The slider is back at 5, yet its steps have turned the 600 into 560, so the release must still
  // commit one undo step.
  enter("wajab-slider", "5", "pointerup");
  expect(store.state.params.jeegWidth).toBe(560);
  store.undo();
  expect([store.state.params.jeegWidth, store.canUndo]).toEqual([600, false]);
});

it.each([
  [0.5, 0.5, undefined],
  [38, 0.3, "The pieces are 3.8 cm too wide for the sheet."],
  [-9, 20, "The pieces are 2 cm too high for the sheet."],
  [10, 20, "The pieces are 1 cm too wide and 2 cm too high for the sheet."],
])("describes an overhang of %d by %d mm in a sentence", (dx, dy, sentence) => {
  const { store, warning } = open();
  // Shrinks the sheet below the content by dx and dy; a negative value leaves room instead. An
  // overhang of 0.5 or 0.3 mm goes unmentioned.
  store.setSheetSize(store.built.content.width - dx, store.built.content.height - dy);
  expect(warning()).toBe(sentence);
});

it.each(["Shrink the set to fit", "Enlarge the sheet", "Stack the pieces"])(
  "removes an overflow with the button: %s",
  (fix) => {
    const { store, button } = open({ sheetMode: 1, sheetWidth: 1000, sheetHeight: 4000 });
    expect([sheetOverhang(store) !== null, button(fix).hidden]).toEqual([true, false]);
    button(fix).click();
    expect(sheetOverhang(store)).toBeNull();
  },
);

it("searches for a size that fits once a slide has ended, not at its every step", () => {
  const { enter, button, warning } = open({ sheetMode: 1, sheetWidth: 1300, sheetHeight: 1500 });
  // Forgets the searches made while the sections were built, so that only the slide counts.
  vi.mocked(shrinkToFitWajab).mockClear();
  for (const wajab of ["6", "6.5", "7"]) enter("wajab-slider", wajab, "input");
  expect([warning(), button("Shrink the set to fit").disabled]).toEqual([expect.stringMatching(/\.$/), true]);
  expect(shrinkToFitWajab).not.toHaveBeenCalled();
  enter("wajab-slider", "7", "pointerup");
  expect(button("Shrink the set to fit").disabled).toBe(false);
  expect(shrinkToFitWajab).toHaveBeenCalledOnce();
});

it("offers no way around a lock, and says why the set cannot shrink", () => {
  const { button, field, warning } = open({ sheetMode: 1, sheetWidth: 500, sheetHeight: 500 }, ["sheet", "jeeg"]);
  const blocked = ["Fit to the pieces", "Roll 112 cm", "A0", "Enlarge the sheet", "Shrink the set to fit"];
  expect(blocked.filter((text) => !button(text).disabled)).toEqual([]);
  // The sheet's lock stops changes of its size, not of the layout, so the Stacked chip stays
  // usable.
  expect([field("p-sheetWidth").readOnly, button("Stacked").disabled, button("Stack the pieces").hidden]).toEqual([
    true,
    false,
    true,
  ]);
  expect(warning()).toMatch(/while pieces are locked\.$/);
});
