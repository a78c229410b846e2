/*
 * Sets up the unit and language radio groups and marks the chosen button. Unit buttons are created
 * here, while the language buttons must already be in their group. `initUnitSwitch` marks none of
 * its buttons itself.
 */
import { getLang, setLang, t } from "#pattern/strings/lookup.ts";
import { TAPPE_UNITS } from "#shared/constants/patterns.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { unitLabel } from "#ui/builder/units.ts";

/* The two radio groups of the top bar. Each button carries its value in `data-value`. */

export function markChosen(group: HTMLElement | undefined, value: string): void {
  for (const button of group?.querySelectorAll("button") ?? []) {
    button.setAttribute("aria-checked", String(button.dataset.value === value));
  }
}

export function initUnitSwitch(inst: Inst, group: HTMLElement): void {
  for (const unit of TAPPE_UNITS) {
    const onclick = () => inst.store.setUnit(unit);
    const button = group.appendChild(h("button", { type: "button", role: "radio", "data-value": unit, onclick }));
    const label = () => Object.assign(button, { textContent: unitLabel(unit), title: t(`unit.${unit}.tip`) });
    label();
    // A language change rewrites the text and tip on the same button, so its click handler stays.
    inst.onLang(label);
  }
}

export function initLanguageSwitch(inst: Inst, group: HTMLElement): void {
  for (const button of group.querySelectorAll("button")) {
    // Any value other than "fa" selects English.
    inst.on(button, "click", () => setLang(button.dataset.value === "fa" ? "fa" : "en"));
  }
  markChosen(group, getLang());
  inst.onLang((lang) => markChosen(group, lang));
}
