import { t } from "#pattern/strings/lookup.ts";
import { type View, viewSection } from "#ui/builder/inspector/context.ts";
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

function swapBanner(store: Store): HTMLElement {
  const cancel = button(t("common.cancel"), () => store.cancelSwap());
  return banner(t(store.swapMode?.a ? "insp.swap2" : "insp.swap1"), t("insp.swapHelp"), cancel);
}

function actions({ inst, store }: View): HTMLElement {
  const empty = store.emptyItems.length;
  const isAllEmpty = empty === store.items.length;
  const fill = () => {
    const n = store.fillEmpty();
    inst.toast(n > 0 ? t("insp.filledToast", { n }) : t("start.nothing"));
  };
  const resetLinks = () => {
    store.resetLinks();
    inst.toast(t("link.resetToast"));
  };
  const clearAll = () => {
    store.clearAll();
    inst.toast(t("insp.clearedToast"));
  };
  return buttonRow(
    button(fillLabel(store), fill, {
      class: empty > 0 && !isAllEmpty ? "btn small primary" : "btn small",
      title: t("insp.fillTip"),
      disabled: empty === 0,
    }),
    button(t("insp.swapBtn"), () => store.startSwap(), { title: t("insp.swapTip") }),
    store.hasCustomLinks && button(t("link.reset"), resetLinks, { title: t("link.resetTip") }),
    button(t("insp.clearAll"), clearAll, { class: "btn small danger", disabled: isAllEmpty }),
  );
}
