/*
 * Checks that an automatic fold moves the focus from a search box inside the panel to that panel's
 * fold button.
 */
import { expect, it } from "vitest";
import { setLang } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import { initPanelFold } from "#ui/builder/panels/panel-fold.ts";
import { anInstance } from "#ui/builder/testing/instance.ts";

it("keeps the focus in the builder when a panel folds by itself while somebody types in it", () => {
  const inst = anInstance();
  let width = 1200;
  inst.width = () => width;
  const [search, strips] = [h("input"), h("aside")];
  strips.append(search);
  const cols = inst.wrapper.appendChild(h("div", null, strips));
  const fold = initPanelFold(inst, inst.store, { cols, strips });
  search.focus();
  // Below the 1100 at which the strips fold when no choice is remembered; at 1200 they began open.
  width = 1000;
  setLang("fa"); // Like a resize, it applies the folds again.
  expect([fold.isFolded("strips"), inst.active()?.className]).toEqual([true, "fold-btn"]);
});
