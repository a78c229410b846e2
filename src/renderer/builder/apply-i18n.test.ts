import { expect, test } from "vitest";
import { withLang } from "#pattern/strings/lookup.ts";
import { applyI18n } from "#ui/builder/apply-i18n.ts";

test("markers are filled with the texts that they name", () => {
  const root = document.createElement("div");
  root.innerHTML =
    '<b data-i18n="top.export" data-i18n-title="top.undo.tip"></b><input data-i18n-aria="top.undo" data-i18n-ph="ex.orderPh">';
  withLang("en", () => applyI18n(root));
  const [label, input] = root.children;
  expect([
    label?.textContent,
    label?.getAttribute("title"),
    input?.getAttribute("aria-label"),
    input?.getAttribute("placeholder"),
  ]).toEqual(["Export", "Undo (Ctrl+Z)", "Undo", "Optional"]);
});
