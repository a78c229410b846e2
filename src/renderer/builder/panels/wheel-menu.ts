/*
 * Fills a menu with a radio item for each wheel mode and shows the current mode on the button it
 * is given. The elements are created once, without text or icons. Everything visible is written by
 * one paint function, which reads the mode from the setting and the words from the string lookup.
 * It runs at setup, after a choice and whenever the instance reports a language change. The caller
 * gets it too, for changes of the setting made elsewhere.
 */
import { t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { svgIcon } from "#ui/builder/icons.ts";
import { createMenu } from "#ui/builder/panels/menu.ts";
import { WHEEL_MODES, type WheelMode } from "#ui/builder/store/prefs.ts";

const MOUSE = "M2.5 8a4.5 4.5 0 0 1 9 0v8a4.5 4.5 0 0 1-9 0zM7 7.5V11";

/**
 * Each drawing is one path string of several subpaths. All of them begin with an absolute M, so
 * the shared outline can be put in front without shifting what follows.
 */
const DRAWINGS: Readonly<Record<WheelMode, string>> = {
  auto:
    "M2 7.5a4 4 0 0 1 8 0v7a4 4 0 0 1-8 0zM6 7v3" +
    "M14.5 9H20a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2h-5.5a2 2 0 0 1-2-2v-6a2 2 0 0 1 2-2zM15 16h4.5",
  zoom: `${MOUSE}M20.7 10a4.2 4.2 0 1 1-8.4 0 4.2 4.2 0 0 1 8.4 0zM19.5 13.1l2.5 2.5M14.8 10h3.4M16.5 8.3v3.4`,
  pan: `${MOUSE}M17 7v10M13 12h9M15.5 8.5L17 7l1.5 1.5M15.5 15.5L17 17l1.5-1.5M14.5 10.5L13 12l1.5 1.5M20.5 10.5L22 12l-1.5 1.5`,
};

const wheelIcon = (mode: WheelMode): SVGSVGElement => svgIcon(DRAWINGS[mode], 24, "ic wheel-icon");

interface WheelSetting {
  get(): WheelMode;
  set(mode: WheelMode): void;
}

/** The menu that chooses what the mouse wheel and the trackpad do. */
export function initWheelMenu(inst: Inst, button: HTMLElement, setting: WheelSetting): { paint(): void } {
  // The setting is changed before painting, because paint reads the mode back from it.
  const choose = (mode: WheelMode) => {
    setting.set(mode);
    paint();
  };
  const choices = WHEEL_MODES.map((mode) => ({
    mode,
    item: h("button", { type: "button", dataset: { mode }, onclick: () => choose(mode) }),
  }));
  const items = choices.map(({ item }) => item);
  const { menu } = createMenu(inst, button, items, "wheel-menu");
  const heading = h("div", { class: "wheel-head", "aria-hidden": "true" });
  const note = h("div", { class: "wheel-note" });
  menu.prepend(heading);
  menu.append(note);

  function paint(): void {
    const current = setting.get();
    heading.textContent = t("wheel.title");
    note.textContent = t("wheel.note");
    menu.setAttribute("aria-label", t("wheel.title"));
    for (const { mode, item } of choices) {
      item.role = "menuitemradio";
      item.setAttribute("aria-checked", String(mode === current));
      // Only the contents are replaced. The buttons themselves stay, and with them their click
      // handlers and the references that the menu was given.
      item.replaceChildren(
        wheelIcon(mode),
        h("span", null, h("b", null, t(`wheel.${mode}`)), h("small", null, t(`wheel.${mode}.d`))),
        h("span", { class: "wheel-check", "aria-hidden": "true" }, "✓"),
      );
    }
    const name = t(`wheel.${current}`);
    button.replaceChildren(wheelIcon(current));
    button.dataset.mode = current;
    button.title = t("wheel.tip", { mode: name, d: t(`wheel.${current}.d`) });
    button.setAttribute("aria-label", `${t("wheel.title")}: ${name}`);
  }

  paint();
  inst.onLang(paint);
  return { paint };
}
