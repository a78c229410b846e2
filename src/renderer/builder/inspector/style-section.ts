/*
 * Builds the inspector section where the user takes a starter style and adjusts the choices behind
 * it. A row of cards stands above a fold with the controls for those choices. Pressing a card
 * hands the style's parameters to the store. While the section is open, the same `refresh` serves
 * live updates and clicks on the section: it puts a thumbnail in each card and marks the one whose
 * style the design has now.
 */
import { t } from "#pattern/strings/lookup.ts";
import { PARAMS } from "#pattern/template/params.ts";
import { type StarterStyle, STYLES } from "#pattern/template/styles.ts";
import { type Child, h, setPressed } from "#ui/builder/dom.ts";
import { choiceControl } from "#ui/builder/inspector/choice-control.ts";
import { type View, viewSection } from "#ui/builder/inspector/context.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import { sectionOpen } from "#ui/builder/panels/section.ts";
import { activeStyle, starterParams, styleDesc, styleLabel, styleTip } from "#ui/builder/starter-styles.ts";
import { stack } from "#ui/builder/widgets.ts";

/**
 * The section and the picker's check for being open must use the same id, or the check would ask
 * about another section.
 */
const SECTION_ID = "style";
const CARD = { width: 76, height: 76, withStrips: true };

/** The other choices of the sheet have controls of their own. */
const TWEAKS = PARAMS.filter(({ kind, group, key }) => kind === "choice" && (group !== "sheet" || key === "cornerFit"));

export function styleSection(view: View): HTMLElement {
  const { store, live, tweaks } = view;
  const picker = createStylePicker(view);
  // The open state lives in the view's `tweaks` and not in the element, so a section built again
  // from the same view starts as the user left it.
  const disclosure: HTMLDetailsElement = h(
    "details",
    { class: "tweaks", open: tweaks.open, ontoggle: () => (tweaks.open = disclosure.open) },
    h("summary", null, t("insp.adjust")),
    stack(...TWEAKS.map((param) => choiceControl(param, store, live, { fullLabel: true }))),
  );
  const element = viewSection(view, {
    id: SECTION_ID,
    title: t("insp.style"),
    open: false,
    summary: () => styleSummary(view),
    body: stack(picker.element, disclosure),
  });
  // Opening the section is no change of the store.
  element.addEventListener("click", picker.refresh);
  return element;
}

function styleSummary({ store, thumbs }: View): string | Child[] {
  const style = activeStyle(store);
  if (!style) return t("insp.styleCustom");
  return [thumbs.thumbFor("sum-style", starterParams(store, style), { width: 24, height: 24 }), styleLabel(style)];
}

/** Each card shows the user's own design in its style. That is a render for each, so none is painted while folded. */
function createStylePicker(view: View): { element: HTMLElement; refresh: () => void } {
  const { store, live, thumbs } = view;
  const cards = STYLES.map((style) => ({ style, card: styleCard(view, style) }));
  const refresh = () => {
    // The `false` agrees with `open: false` in styleSection; both must change together.
    if (!sectionOpen(store, SECTION_ID, false)) return;
    const current = activeStyle(store);
    for (const { style, card } of cards) {
      // Compared by identity, so activeStyle has to return an object out of STYLES. For a custom
      // design it returns none, and no card is pressed.
      const active = style === current;
      const canvas = thumbs.thumbFor(`${style.id}:f`, starterParams(store, style), { ...CARD, active });
      // A canvas already in its card stays put, as prepending it again would move it in the
      // document at each refresh.
      if (canvas.parentNode !== card) card.prepend(canvas);
      setPressed(card, active);
    }
  };
  keepLive(live, refresh);
  const props = { class: "style-picker", role: "group", "aria-label": t("style.aria") };
  return { element: h("div", props, ...cards.map(({ card }) => card)), refresh };
}

function styleCard({ inst, store }: View, style: StarterStyle): HTMLElement {
  const onclick = () => {
    store.applyStyle(style.params);
    inst.toast(t("styleApplied", { label: styleLabel(style) }));
    inst.raf(() => inst.fit());
  };
  return h(
    "button",
    { type: "button", class: "style-card", title: styleTip(style), onclick },
    h("b", null, styleLabel(style)),
    style.id === "classic" && h("span", { class: "mark-chip" }, t("common.mostCommon")),
    h("small", null, styleDesc(style)),
  );
}
