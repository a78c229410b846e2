/*
 * Builds the setups list, its actions and the visible pieces for one builder, and keeps them in
 * step. A change in the setups is passed on as a store event, store events are gathered into one
 * repaint per animation frame, and that repaint hands the same computed standing to each connected
 * piece. A single switcher panel is shared by the buttons, the new-design hook and Ctrl+K.
 */
import { getLang } from "#pattern/strings/lookup.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { keyOf } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { SetupActions } from "#ui/builder/setups/actions.ts";
import {
  badgePiece,
  cardPiece,
  ownSetups,
  type Piece,
  type PiecesContext,
  type FramesState,
  topBarPiece,
} from "#ui/builder/setups/frames-ui.ts";
import { Setups } from "#ui/builder/setups/setups.ts";
import type { FramesUi } from "#ui/builder/setups/starters.ts";
import type { SwitcherOptions } from "#ui/builder/setups/switcher-context.ts";
import { SwitcherPanel } from "#ui/builder/setups/switcher-panel.ts";
import type { Thumbs } from "#ui/builder/thumbs/thumbs.ts";

/** Puts the saved setups into a builder: the top bar's controls, Ctrl+K, and the pieces that others place. */
export function createFramesFeature(inst: Inst, thumbs: Thumbs): { ui: FramesUi; setups: Setups } {
  const { store } = inst;
  const setups = new Setups(inst);
  const actions = new SetupActions(inst, setups);
  const context: PiecesContext = { inst, thumbs, setups, actions, openSwitcher };
  // Holds the latest piece for each place. A piece gets repaints only once `show` has put it here.
  const pieces: { top?: Piece; card?: Piece; badge?: Piece } = {};
  const top = topBarPiece(context);
  const brand = inst.q(".brand");
  let panel: SwitcherPanel | undefined;
  let frame: number | undefined;

  /** The same key or button opens and closes it. */
  function openSwitcher({ mode = "apply", anchor = brand ? top.control : undefined, naming }: SwitcherOptions): void {
    // A panel open in "apply" mode closes on a second "apply" request, but a request for "new"
    // replaces it. A request with `naming` opens a panel in any case.
    const toggles = Boolean(panel?.isOpen && panel.mode === mode && !naming);
    panel?.close(toggles);
    if (!toggles) panel = new SwitcherPanel(context, { mode, anchor, naming });
  }

  function standing(): FramesState {
    const current = setups.currentSetup();
    return { rec: current?.rec, diff: current?.diff, unsaved: setups.unsavedFrames() };
  }

  function show(place: keyof typeof pieces, piece: Piece): HTMLElement {
    pieces[place] = piece;
    // Painted at once, so that the element is up to date before the caller places it, without
    // waiting for a store event.
    piece.paint(standing());
    return piece.element;
  }

  function repaintSoon(): void {
    // `??=` lets many store events share one pending frame.
    frame ??= inst.raf(() => {
      // Cleared before painting, so that a store event raised by a paint can still ask for another
      // frame.
      frame = undefined;
      const now = standing();
      for (const piece of Object.values(pieces)) if (piece.element.isConnected) piece.paint(now);
    });
  }

  // Without a `.brand` element the top piece is neither placed nor repainted, and the new-design
  // hook is left alone.
  if (brand) {
    brand.append(show("top", top));
    inst.hooks.newDesign = () => openSwitcher({ mode: "new", anchor: top.newDesign });
  }
  // Through the store, because the start card lists the setups too.
  inst.onDispose(setups.subscribe(() => store.emit()));
  inst.onDispose(store.subscribe(repaintSoon));
  // An open panel is closed and opened again in the same mode to get its texts in the new
  // language. The closing comes first, as `openSwitcher` would otherwise take the call for a
  // toggle.
  inst.onLang(() => {
    if (!panel?.isOpen) return;
    panel.close(false);
    openSwitcher({ mode: panel.mode });
  });
  inst.keydown((event) => {
    const isCtrlK = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey && keyOf(event) === "k";
    if (!isCtrlK || inst.modalOpen()) return;
    event.preventDefault();
    openSwitcher({});
  });

  // The language is unused in the body and serves as the key: the card is built again when it
  // changes, and otherwise the same element is handed out.
  const cardIn = rememberLast((_lang: string) => cardPiece(context));
  const ui: FramesUi = {
    createFramesCard: () => show("card", cardIn(getLang())),
    createFrameBadge: () => show("badge", badgePiece(context)),
    ownSetups: ownSetups(context),
    hasCurrentSetup: () => setups.currentSetup() !== undefined,
    applyStarter: (style) => actions.applyStarter(style),
  };
  return { ui, setups };
}
