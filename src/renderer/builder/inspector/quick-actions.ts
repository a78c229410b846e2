import { t } from "#pattern/strings/lookup.ts";
import { setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { type View, viewSection } from "#ui/builder/inspector/context.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { banner, button, buttonRow } from "#ui/builder/widgets.ts";

const fillLabel = ({ emptyItems: { length: n } }: Store) => (n > 0 ? t("insp.fillN", { n }) : t("insp.allFilled"));

export function quickSection(view: View): HTMLElement {
  const { store } = view;
  return viewSection(view, {
    id: "quick",
    title: t("insp.quick"),
    open: true,
    force: () => store.swapMode !== null,
    summary: () => fillLabel(store),
    body: store.swapMode ? swapBanner(store) : actions(view),
  });
}

export function fillEmpty(inst: Inst, filledText: "insp.filledToast" | "start.filledToast"): void {
  const n = inst.store.fillEmpty();
  const whyNot = inst.store.lib.tiles.length > 0 ? "start.nothing" : "start.noStrips";
  inst.toast(n > 0 ? t(filledText, { n }) : t(whyNot));
}

function swapBanner(store: Store): HTMLElement {
  const cancel = button(t("common.cancel"), () => store.cancelSwap());
  return banner(t(store.swapMode?.a ? "insp.swap2" : "insp.swap1"), t("insp.swapHelp"), cancel);
}

function actions({ inst, store, live }: View): HTMLElement {
  const resetLinks = () => {
    store.resetLinks();
    inst.toast(t("link.resetToast"));
  };
  const clearAll = async () => {
    if (store.garment && !(await inst.confirm(t("garment.clearAll")))) return;
    store.clearAll();
    inst.toast(t("insp.clearedToast"));
  };
  const fillButton = button("", () => fillEmpty(inst, "insp.filledToast"), { title: t("insp.fillTip") });
  const clearButton = button(t("insp.clearAll"), clearAll, { class: "btn small danger" });
  // Updated live, because switching a piece changes the count, and its focused checkbox delays the rebuild.
  keepLive(live, () => {
    const empty = store.emptyItems.length;
    const isAllEmpty = empty === store.items.length;
    setText(fillButton, fillLabel(store));
    fillButton.classList.toggle("primary", empty > 0 && !isAllEmpty);
    fillButton.toggleAttribute("disabled", empty === 0);
    clearButton.toggleAttribute("disabled", isAllEmpty);
  });
  return buttonRow(
    fillButton,
    button(t("insp.swapBtn"), () => store.startSwap(), { title: t("insp.swapTip") }),
    store.hasCustomLinks && button(t("link.reset"), resetLinks, { title: t("link.resetTip") }),
    clearButton,
  );
}
