/*
 * Makes the controls that show how the design's frames stand against the saved setups: the top
 * bar, the inspector card, the unsaved badge and the start card's list. The first three are built
 * once and then updated through `paint`, which receives a `FramesState` and changes texts and
 * visibility in place. Parts whose buttons or cards differ by state are rebuilt through
 * `rememberLast`, keyed by what they show. Presses go to the actions or open the switcher.
 */
import { getLang, t } from "#pattern/strings/lookup.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { h, setText, setTip } from "#ui/builder/dom.ts";
import { ico, ICONS } from "#ui/builder/icons.ts";
import { keepingFocus } from "#ui/builder/keep-focus.ts";
import { section } from "#ui/builder/panels/section.ts";
import type { Difference } from "#ui/builder/setups/compare.ts";
import type { Setup } from "#ui/builder/setups/setup-record.ts";
import type { SetupsContext, SwitcherOptions } from "#ui/builder/setups/switcher-context.ts";
import { button, buttonRow, note, setChildren, stack } from "#ui/builder/widgets.ts";

const START_CARDS = 4;

/** The state of the design's frames, as these controls show it. */
export interface FramesState {
  /**
   * Undefined when the design has no current setup; `diff` is then undefined as well, but
   * `unsaved` can still be true.
   */
  readonly rec: Setup | undefined;
  readonly diff: Difference | undefined;
  readonly unsaved: boolean;
}

export interface PiecesContext extends SetupsContext {
  readonly openSwitcher: (options: SwitcherOptions) => void;
}

/** An element, and the function that updates it. */
export interface Piece {
  readonly element: HTMLElement;
  readonly paint: (standing: FramesState) => void;
}

const dot = () => h("span", { class: "unsaved-dot", title: t("set.changed") });
const keyCap = () => h("kbd", { dir: "ltr" }, "Ctrl K");

/**
 * The button passes itself as the anchor, which is why it is named before it is returned. The
 * handler reads `anchor` only on a press, when it has been assigned.
 */
function opener({ openSwitcher }: PiecesContext, label: string, naming = false): HTMLButtonElement {
  const anchor: HTMLButtonElement = button(label, () => openSwitcher({ anchor, naming }), {
    "aria-haspopup": "dialog",
  });
  return anchor;
}

/** Buttons are made anew only when they would differ, so that a press survives a repaint. */
function saveButtons(context: PiecesContext, holder: HTMLElement) {
  // The three arguments are the key as well as the input: anything else the buttons come to depend
  // on must be added here, or they will go stale.
  const fill = rememberLast((rec: Setup | undefined, label: string, unsaved: boolean) => {
    const props = { class: unsaved ? "btn small primary" : "btn small" };
    // Is undefined or false for no setup or a locked one, which leaves out the update button.
    const update = rec && !rec.locked && button(label, () => context.actions.updateWithUndo(rec), props);
    const saveAs = unsaved && opener(context, t("set.saveAsNew"), true);
    // The old buttons are replaced here, perhaps while one of them has the focus, hence the
    // wrapper.
    keepingFocus(context.inst, holder, () => setChildren(holder, update, saveAs));
    // Hides the row when it has no button, as for a locked setup without unsaved changes.
    holder.hidden = !update && !saveAs;
  });
  // With no difference the setup is passed as undefined, so there is no update button. A setup
  // that differs only in size still gets one, but "save as new" depends on `unsaved` alone.
  return ({ rec, diff, unsaved }: FramesState, label: string) =>
    fill(diff === "none" ? undefined : rec, label, unsaved);
}

export function topBarPiece(context: PiecesContext): Piece & { control: HTMLElement; newDesign: HTMLElement } {
  // Setup names are the user's own text in either direction; `bdi` keeps them from reordering the
  // mark and arrow beside them.
  const [name, newLabel, mark] = [h("bdi"), h("span"), dot()];
  const control = opener(context, "");
  control.append(ico(ICONS.grid), name, mark, "▾");
  const newDesign = button("", () => context.actions.newDesignKeepFrames(), { class: "btn small quiet" });
  newDesign.append(ico(ICONS.plus), newLabel);
  // Sets every text again, including the fixed ones, so a repaint after a language change is
  // enough and the buttons need not be rebuilt.
  function paint({ rec, unsaved }: FramesState): void {
    const shown = rec?.name ?? t("set.chip.none");
    setText(name, shown);
    Object.assign(mark, { hidden: !unsaved, title: t("set.changed") });
    setTip(control, `${t("set.chip.aria")}: ${shown}${unsaved ? `, ${t("set.changed")}` : ""}`);
    control.title = t(unsaved ? "set.chip.tipUnsaved" : "set.chip.tip");
    setText(newLabel, t("set.newDesign"));
    newDesign.title = t("set.newDesign.tip");
  }
  return { element: h("div", { class: "row frames-top" }, control, newDesign), paint, control, newDesign };
}

/** The inspector's first section. Its head is made in one language. */
export function cardPiece(context: PiecesContext): Piece {
  const { inst, thumbs, actions } = context;
  const { store } = inst;
  // Filled by `section` with its own updaters, which `paint` has to run each time.
  const live: (() => void)[] = [];
  const [name, meta, status, summary, mark, buttons] = [h("b"), h("small"), note(""), h("b"), dot(), buttonRow()];
  // Passes a copy of the params, so that the picture is asked for with a snapshot and not with the
  // store's own object.
  const thumb = () => thumbs.thumbFor("card", { ...store.state.params }, { width: 84, height: 62 });
  const change = opener(context, `${t("set.card.change")} `);
  change.append(keyCap());
  const paintButtons = saveButtons(context, buttons);
  const element = section({
    store,
    live,
    id: "set",
    title: t("set.title"),
    tip: t("set.tip"),
    open: false,
    class: "frames-card",
    extra: change,
    // The same two elements are returned each time and `paint` changes their content, so the
    // summary needs no rebuilding.
    summary: () => [summary, mark],
    body: stack(h("div", { class: "row" }, thumb(), h("div", { class: "item-text" }, name, meta)), status, buttons),
  });
  function paint(standing: FramesState): void {
    const { rec, unsaved } = standing;
    // The full wording goes to the tooltip and the card's name, while the summary itself gets the
    // shorter `set.sum` texts. With a setup, all three show its name.
    summary.title = rec?.name ?? t(unsaved ? "set.card.custom" : "set.card.pick");
    setText(name, summary.title);
    setText(summary, rec?.name ?? t(unsaved ? "set.sum.custom" : "set.sum.none"));
    setText(meta, actions.metaText(store.state.params));
    setText(status, statusText(standing));
    mark.hidden = !unsaved;
    // The returned element is dropped. The call is made for the picture under the key "card",
    // which was placed in the body above.
    thumb();
    paintButtons(standing, t("set.updateNamed", { name: rec?.name ?? "" }));
    for (const update of live) update();
  }
  return { element, paint };
}

/**
 * Without a setup only `unsaved` matters. With one, changed frames are named first, then a
 * difference in size alone, and whatever is left reads as the same.
 */
function statusText({ rec, diff, unsaved }: FramesState): string {
  if (!rec) return t(unsaved ? "set.card.unsaved" : "set.card.pickHint");
  if (diff === "frames") return t("set.card.changed", { name: rec.name });
  return t(diff === "size" ? "set.card.sizeDiffers" : "set.card.same");
}

/** Says in a piece's view that the frames are unsaved. */
export function badgePiece(context: PiecesContext): Piece {
  const [text, buttons] = [h("span"), buttonRow()];
  const element = h("div", { class: "note warn", role: "status" }, h("div", { class: "row" }, dot(), text), buttons);
  const paintButtons = saveButtons(context, buttons);
  function paint(standing: FramesState): void {
    const { rec, unsaved } = standing;
    // The element stays in place and is only hidden, so it can return at the next repaint.
    element.hidden = !unsaved;
    setText(text, rec ? t("set.badge.changed", { name: rec.name }) : t("set.badge.unsaved"));
    paintButtons(standing, t("set.update"));
  }
  return { element, paint };
}

/** Returns the function that gives the start card the user's own setups. */
export function ownSetups(context: PiecesContext): () => HTMLElement {
  const { inst, setups, thumbs, actions } = context;
  // `pressed` marks the card of the current setup for assistive technology as well as for styling.
  const card = (rec: Setup, pressed: boolean) =>
    h(
      "button",
      {
        type: "button",
        class: "style-card",
        title: rec.name,
        "aria-pressed": String(pressed),
        // Applies the record this card was built with. That is why a changed list must lead to new
        // cards.
        onclick: () => actions.applyRec(rec),
      },
      thumbs.thumbFor(`st:${rec.id}`, rec.params, { width: 104, height: 78 }),
      h("b", { dir: "auto" }, rec.name),
      h("small", null, actions.metaText(rec.params)),
    );
  // `_look` is not read in the body; it only forces a rebuild when the language, unit or default
  // setup changes. Changes to the setups themselves show through the list, which is a new array
  // after each write.
  const build = rememberLast(({ length: n }: readonly Setup[], current: Setup | undefined, _look: string) => {
    // With 6 setups, four cards appear and the button offers all 6. With 4 or fewer, all are on
    // show and it says "manage" instead.
    const manage = opener(context, `${n > START_CARDS ? t("set.start.all", { n }) : t("set.start.manage")} `);
    manage.append(keyCap());
    const cards = setups
      .ordered()
      .slice(0, START_CARDS)
      .map((rec) => card(rec, rec === current));
    return stack(
      h("div", { class: "row spread" }, h("b", null, t("set.start.yours")), manage),
      n > 0 ? h("div", { class: "own-setups" }, ...cards) : note(t("set.start.none")),
    );
  });
  // `all` is in stored order and serves as the key and the count; the cards themselves take the
  // display order from `ordered()`.
  return () =>
    build(setups.all, setups.currentSetup()?.rec, [getLang(), inst.store.state.unit, setups.prefs.defaultId].join());
}
