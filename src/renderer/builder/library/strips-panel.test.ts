/*
 * Drives the strips panel through a real store and instance in a page without layout, with mocks
 * only for the toast and the library actions. `openPanel` connects the panel to the store and
 * returns helpers that find cards, list the visible names and type a search. The tests then click,
 * press keys or emit store changes, and compare the texts, the marks and the recorded calls.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import type { EngineTile } from "#pattern/render/tile.ts";
import { setLang, t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import { DEFAULT_CHROME } from "#ui/builder/env/chrome.ts";
import { Inst } from "#ui/builder/env/inst.ts";
import { createStripsPanel } from "#ui/builder/library/strips-panel.ts";
import { Store } from "#ui/builder/store/store.ts";

const strip = (id: string, name = id, group?: string): EngineTile & { group?: string } => ({
  id,
  name,
  group,
  widthUnits: 10,
  heightUnits: 10,
  paths: [],
});

/** This page has no layout: every block of cards counts as seen, and no thumbnail does. */
class EverythingSeen {
  readonly #report: (entries: object[]) => void;
  constructor(report: (entries: object[]) => void) {
    this.#report = report;
  }
  /**
   * Reports at once, inside `observe`, so the cards exist as soon as a render returns and the
   * tests need not wait for them.
   */
  observe(target: Element) {
    this.#report([{ target, isIntersecting: target.tagName !== "CANVAS" }]);
  }
  unobserve() {}
  disconnect() {}
}

function openPanel(tiles: readonly EngineTile[]) {
  setLang("en");
  // Stubbed before the panel is made, as the panel's list creates its WhenSeen on construction.
  vi.stubGlobal("IntersectionObserver", EverythingSeen);
  const store = new Store();
  const host = document.body.appendChild(h("div"));
  const inst = new Inst(host, { readOnly: false, chrome: DEFAULT_CHROME, keyboard: "scoped", hostState: true }, store);
  onTestFinished(() => inst.dispose());
  const toast = vi.fn<(message: string) => void>();
  const rename = vi.fn<(id: string, name: string) => void>();
  const panel = createStripsPanel(inst, host, { store, toast, library: { rename, flip() {}, askRemove() {} } });
  // The panel does not subscribe by itself; whoever creates it must call `render` after changes of
  // the store.
  store.subscribe(() => panel.render());
  store.baseTiles = tiles;
  store.emit();
  return {
    store,
    host,
    toast,
    rename,
    card: (id: string) => host.querySelector<HTMLElement>(`[data-tile="${id}"]`)!,
    // Group headings and tile names in document order, without those inside a folded group.
    shown: () =>
      [...host.querySelectorAll(".tile-group bdi, .tile-name")]
        .filter((element) => !element.closest("[hidden]"))
        .map(({ textContent }) => textContent),
    search: (text: string) => {
      Object.assign(host.querySelector("input")!, { value: text }).dispatchEvent(new Event("input"));
    },
  };
}

it("lists the host's tiles as they come, then the user's by folder and name; a search looks into folded groups", () => {
  const { host, shown, search } = openPanel([
    strip("upload-1", "loose"),
    strip("upload-2", "b 10", "Set 10"),
    strip("upload-3", "b 9", "Set 10"),
    strip("upload-4", "c", "Set 9"),
    strip("z"),
    strip("a"),
  ]);
  // The host's z and a keep their order. Digits count as numbers, so Set 9 precedes Set 10 and b 9
  // precedes b 10, and the tile without a folder comes last.
  const all = ["Library", "z", "a", "Set 9", "c", "Set 10", "b 9", "b 10", "My patterns", "loose"];
  expect(shown()).toEqual(all);
  // Folds Set 10, the third heading after Library and Set 9.
  host.querySelectorAll<HTMLElement>(".tile-group")[2]?.click();
  // Matches the folder's name although the case, the outer spaces and the Persian digits differ.
  search(" SET ۱۰ ");
  expect(shown()).toEqual(["Set 10", "b 9", "b 10"]);
  expect(host.querySelector(".tile-none")?.textContent).toBe(t("lib.noMatch"));
  search("");
  // The fold outlives the search: the heading Set 10 is back, but its tiles b 9 and b 10 are
  // hidden again.
  expect(shown()).toEqual(all.filter((text) => !text.startsWith("b ")));
});

it("finds a stored strip by its code, and none by the id of its record", () => {
  const { shown, search } = openPanel([
    { ...strip("01K7", "Teeth"), code: "101" },
    { ...strip("01K8", "Vine"), code: "204" },
  ]);
  const found = ["101", "01k"].map((text) => {
    search(text);
    return shown();
  });
  expect(found).toEqual([["101 · Teeth"], []]);
});

it("puts a clicked tile on the selected group, with Alt on the item alone, and swaps in swap mode", () => {
  const { store, card, toast, shown } = openPanel([strip("a"), strip("b")]);
  expect(shown()).toEqual(["a", "b"]);
  const first = card("a");
  first.click();
  expect(toast).toHaveBeenLastCalledWith(t("strips.selectLaneFirst"));

  const lane = store.items[0]!;
  // linkedOthers leaves out the lane itself, hence the 1.
  const group = store.linkedOthers(lane.id).length + 1;
  store.selectLane(lane.id);
  first.click();
  // `first` was fetched before the click. That it is still connected shows that the card was
  // marked in place and not rebuilt.
  expect([first.isConnected, first.getAttribute("aria-pressed"), first.title]).toEqual([
    true,
    "true",
    `a · On ${group} lanes`,
  ]);

  card("b").dispatchEvent(new MouseEvent("click", { altKey: true }));
  const pair = store.atom(lane.id).length;
  // Alt changes only the lane's own atom, so the rest of the linked group keeps a.
  expect([store.usage("a"), store.usage("b")]).toEqual([group - pair, pair]);

  store.startSwap();
  expect(first.draggable).toBe(false);
  first.click();
  card("b").click();
  // The lane had b after the Alt click; exchanging a and b gives it a, and the second pick ends
  // the swap mode.
  expect([store.effective(lane), store.swapMode]).toEqual(["a", null]);
  expect(toast).toHaveBeenLastCalledWith(t("strips.swapped"));
});

it.each([
  ["Enter", [["upload-1", "new"]]],
  ["Escape", []],
])("ends a renaming once on %s, although a blur follows", (key, calls) => {
  const { card, rename, toast } = openPanel([strip("upload-1", "old")]);
  card("upload-1").querySelector<HTMLElement>("[aria-label=Rename]")?.click();
  const box = Object.assign(card("upload-1").querySelector("input")!, { value: "new" });
  box.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  // The renaming is over by now. If this blur ended it again, Enter would record a second call and
  // Escape a first one.
  box.dispatchEvent(new Event("blur"));
  expect([rename.mock.calls, toast.mock.calls]).toEqual([calls, []]);
});

it("lets a renaming end before it shows tiles that arrived meanwhile", async () => {
  const { store, card, rename, shown } = openPanel([strip("upload-1", "old")]);
  card("upload-1").querySelector<HTMLElement>("[aria-label=Rename]")?.click();
  const box = Object.assign(card("upload-1").querySelector("input")!, { value: "half" });
  store.baseTiles = [...store.baseTiles, strip("upload-2", "traced")];
  store.emit();
  // The store's change must neither remove the text box nor save the half-typed name.
  expect([box.isConnected, rename.mock.calls]).toEqual([true, []]);
  box.value = "whole";
  box.blur();
  expect(rename.mock.calls).toEqual([["upload-1", "whole"]]);
  // Polled, because the panel renders from a timeout after the blur and not within it.
  await expect.poll(shown).toContain("traced");
});
