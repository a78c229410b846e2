/*
 * Checks how a section's remembered fold and its forced opening combine, over two builds from one
 * store.
 */
import { expect, it } from "vitest";
import { h } from "#ui/builder/dom.ts";
import { section } from "#ui/builder/panels/section.ts";
import { Store } from "#ui/builder/store/store.ts";

it("remembers a fold across rebuilds, and returns to it when it is no longer forced open", () => {
  const store = new Store();
  const live: (() => void)[] = [];
  let forced = false;
  const build = () =>
    section({ store, id: "frame.size", title: "Size", open: true, live, body: h("div"), force: () => forced });
  // Folds the section, which is open by default, and so stores false under its id.
  build().querySelector("button")?.click();

  const rebuilt = build();
  const isOpenAfterUpdate = () => {
    for (const update of live) update();
    return !rebuilt.querySelector<HTMLElement>(".sec-body")?.hidden;
  };
  expect(isOpenAfterUpdate()).toBe(false);
  forced = true;
  // While forced, a click returns before it stores anything, so the remembered fold survives.
  rebuilt.querySelector("button")?.click();
  expect(isOpenAfterUpdate()).toBe(true);
  forced = false;
  expect(isOpenAfterUpdate()).toBe(false);
});
