/*
 * Renders one template parameter as a labelled group of radio-like buttons. A click writes the
 * option to the store, and the checked state is read back from there by a live update, so the
 * buttons hold no state of their own.
 */
import { t } from "#pattern/strings/lookup.ts";
import { optHint, optLabel, paramText } from "#pattern/strings/template-texts.ts";
import type { ChoiceOption } from "#pattern/template/choices.ts";
import type { ParamDef } from "#pattern/template/params.ts";
import { h } from "#ui/builder/dom.ts";
import { iconFor } from "#ui/builder/inspector/choice-icons.ts";
import { keepLive, type LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import type { Store } from "#ui/builder/store/store.ts";

/** The options of one choice, as radio buttons. `fullLabel` also names the piece. */
export function choiceControl(
  param: ParamDef,
  store: Store,
  live: LiveUpdates,
  { fullLabel = false } = {},
): HTMLElement {
  const { group, name } = paramText(param);
  // A parameter without a group keeps its short name even when the full label is asked for.
  const label = fullLabel && group ? t("param.full", { group, name }) : name;
  // A parameter without options gives an empty group.
  const buttons = (param.options ?? []).map((option) => {
    const button = optionButton(param.key, option, () => store.setParam(param.key, option.value, true));
    // Strict comparison: a stored "1" would not check an option whose value is 1.
    keepLive(live, () => button.setAttribute("aria-checked", String(store.state.params[param.key] === option.value)));
    return button;
  });
  return h(
    "div",
    { class: "field", dataset: { param: param.key } },
    h("label", null, label),
    h("div", { class: "choices", role: "radiogroup", "aria-label": label, "data-n": buttons.length }, ...buttons),
  );
}

function optionButton(key: string, option: ChoiceOption, onclick: () => void): HTMLElement {
  const icon = iconFor(key, option.label);
  const label = optLabel(option);
  // The tooltip prefers the option's hint, then the "most common" note, then the label. The dot
  // for a common option carries no text, so the accessible name says it in words.
  const props = {
    type: "button",
    role: "radio",
    class: icon ? "choice has-icon" : "choice",
    title: optHint(option) ?? (option.common ? t("common.mostCommon") : label),
    "aria-label": option.common ? label + t("common.mostCommonAria") : label,
    onclick,
  };
  return h("button", props, icon, h("span", null, label), option.common && h("span", { class: "common-dot" }));
}
