import { t } from "#pattern/strings/lookup.ts";
import { h, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { ico } from "#ui/builder/icons.ts";
import type { Store } from "#ui/builder/store/store.ts";

const SIDES = ["strips", "insp"] as const;
type Side = (typeof SIDES)[number];

/** In a builder narrower than this, a panel that the user has never folded or opened is folded. */
const AUTO_FOLD = { strips: 1100, insp: 800 } as const;
const KEY = { strips: "[", insp: "]" } as const;
const FLAG = { strips: "foldStrips", insp: "foldInsp" } as const;

/** By the keys' positions, which are the same in every keyboard layout. */
const SIDES_BY_CODE: Readonly<Record<string, readonly Side[]>> = {
  BracketLeft: ["strips"],
  BracketRight: ["insp"],
  Backslash: SIDES,
};

const icon = () =>
  ico(
    "M5.2 4h9.6A2.2 2.2 0 0 1 17 6.2v7.6a2.2 2.2 0 0 1-2.2 2.2H5.2A2.2 2.2 0 0 1 3 13.8V6.2A2.2 2.2 0 0 1 5.2 4zM8.5 4v12",
    "ic fold-icon",
  );

type Panels = { readonly cols: HTMLElement } & Readonly<Partial<Record<Side, HTMLElement | null>>>;

interface PanelFold {
  toggle(side: Side): void;
  toggleBoth(): void;
  isFolded(side: Side): boolean;
}

/** Lets the two side panels fold into rails: by their buttons, by keys, and by themselves where there is no room. */
export function initPanelFold(inst: Inst, store: Store, panels: Panels): PanelFold {
  const heads = SIDES.flatMap((side) => {
    const panel = panels[side];
    return panel ? [foldHead(side, panel, () => toggle([side]))] : [];
  });
  panels.cols.append(...heads.map(({ element }) => element));

  function isFolded(side: Side): boolean {
    const remembered: unknown = store.prefs.fold?.[side];
    return typeof remembered === "boolean" ? remembered : inst.width() < AUTO_FOLD[side];
  }

  /** Folds the sides if any of them is open, else opens them. Returns whether the builder has one of them. */
  function toggle(sides: readonly Side[]): boolean {
    const toggled = heads.filter(({ side }) => sides.includes(side));
    if (toggled.length === 0) return false;
    const fold = toggled.some(({ side }) => !isFolded(side));
    for (const { side } of toggled) store.prefs.fold = { ...store.prefs.fold, [side]: fold };
    store.savePrefs();
    apply();
    return true;
  }

  function apply(): void {
    for (const { side, panel, button, label, rail } of heads) {
      const folded = isFolded(side);
      const name = t(`fold.${folded ? "open" : "close"}.${side}`);
      panels.cols.dataset[FLAG[side]] = folded ? "1" : "0";
      // An inert panel drops the focus to the page, where the builder receives no keys.
      if (folded && panel.contains(inst.active())) button.focus();
      panel.inert = folded;
      button.setAttribute("aria-expanded", String(!folded));
      const railText = side === "strips" ? t("fold.strips.title") : detailsRailText(store);
      // The folded button shows the rail's text, and voice control finds a button by what it shows.
      button.setAttribute("aria-label", folded ? `${name}: ${railText}` : name);
      button.title = t("fold.tipClose", { what: name, k: KEY[side] });
      setText(label, t(`fold.${side}.title`));
      setText(rail, railText);
    }
  }

  /** A folded details panel shows the name of the selection, and animates when that changes. */
  function followSelection(): void {
    const head = heads.find(({ side }) => side === "insp");
    if (!head?.panel.inert) return;
    const text = detailsRailText(store);
    if (head.rail.textContent === text) return;
    apply();
    if (!store.selectedFrameId && !store.selectedLaneId && store.multi.length === 0) return;
    head.button.classList.remove("attention");
    head.button.getBoundingClientRect(); // Without a layout in between, the animation would not start again.
    head.button.classList.add("attention");
  }

  inst.keydown((event) => {
    const sides = SIDES_BY_CODE[event.code];
    if (!sides || !event.ctrlKey || event.metaKey || event.altKey || event.shiftKey || inst.modalOpen()) return;
    if (toggle(sides)) event.preventDefault();
  });
  inst.onDispose(store.subscribe(followSelection));
  inst.onLang(apply);
  inst.observeResize(inst.wrapper, apply);
  apply();
  return { toggle: (side) => void toggle([side]), toggleBoth: () => void toggle(SIDES), isFolded };
}

function foldHead(side: Side, panel: HTMLElement, onclick: () => void) {
  const label = h("span", { class: "fold-label" });
  const rail = h("span", { class: "fold-rail" });
  const button = h("button", { type: "button", class: "fold-btn", "aria-controls": panel.id, onclick }, icon(), rail);
  const element = h("div", { class: "fold-head", dataset: { side } }, label, button);
  return { side, panel, element, label, button, rail };
}

function detailsRailText(store: Store): string {
  if (store.multi.length > 0) return t("fold.rail.pick", { n: store.multi.length });
  return (store.item(store.selectedLaneId) ?? store.frame(store.selectedFrameId))?.label ?? t("fold.rail.set");
}
