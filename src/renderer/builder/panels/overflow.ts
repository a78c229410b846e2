/*
 * Words the message for content that overhangs the sheet and offers three ways out: shrink the
 * set, grow the sheet or stack the pieces. `overflowFixes` makes the buttons once, and `refresh`
 * then decides which of them can be used. It also stores the size that the shrink button applies
 * when clicked. The search behind this is costly, so it is skipped during a drag and tied to a key
 * made from the store.
 */
import { buildStored } from "#pattern/design/stored-template.ts";
import { ltr, t } from "#pattern/strings/lookup.ts";
import { isLockedKey, SHEET_LOCK } from "#pattern/template/locks.ts";
import { OVERHANG_TOLERANCE, type Overhang, overhangOf } from "#pattern/template/overhang.ts";
import { shrinkToFitWajab } from "#pattern/template/shrink-to-fit.ts";
import { balochiSet } from "#pattern/template/templates.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { withinRanges } from "#ui/builder/store/sizes.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { fmt, trim, unitLabel } from "#ui/builder/units.ts";

interface OverflowFixes {
  /** Shrink, grow, restack. */
  readonly buttons: readonly HTMLButtonElement[];
  refresh(): void;
  /** The whole-set size that would fit, `null` if none does. Not known until a `refresh` outside a drag. */
  readonly shrinkTo: number | null | undefined;
}

/** Returns a function that fits the view on the next frame, when the canvas has the new build. */
export const soon =
  (inst: Inst, fit: () => void): (() => void) =>
  () =>
    void inst.raf(() => fit());

/**
 * Names only the direction that is over the tolerance, or both. If neither is, the text about the
 * height is returned, so call it only for a real overhang.
 */
export function overhangMessage({ dx, dy }: Overhang, unit: TappeUnit): string {
  const [x = "", y = ""] = [dx, dy].map((mm) => `${ltr(fmt(mm, unit))} ${unitLabel(unit)}`);
  if (dx <= OVERHANG_TOLERANCE) return t("sheet.overH", { y });
  return dy > OVERHANG_TOLERANCE ? t("sheet.over", { x, y }) : t("sheet.overW", { x });
}

export const lockedPieces = (store: Store): string[] => store.lockedIds.filter((id) => id !== SHEET_LOCK);

export const whyNoShrink = (store: Store): string =>
  t(lockedPieces(store).length > 0 ? "lock.shrinkLocked" : "sheet.shrinkNone");

/**
 * The parameter is a number and is rounded: 0.6 counts as stacked, 0.4 and a missing value do not.
 */
export const isStacked = (store: Store): boolean => Math.round(store.state.params.sheetFlow ?? 0) === 1;

export function overflowFixes(store: Store, fitSoon: () => void, toast: (message: string) => void): OverflowFixes {
  let shrinkTo: OverflowFixes["shrinkTo"];
  const fixButton = (key: string, onclick: () => void) =>
    h("button", { type: "button", class: "btn small", title: t(`${key}Tip`), onclick }, t(key));

  const shrink = fixButton("sheet.shrink", () => {
    const wajab = shrinkTo;
    // Passes over both `undefined`, before the first search, and `null`, when no size fits.
    if (typeof wajab !== "number") return;
    store.setWajab(wajab, true);
    fitSoon();
    toast(t("sheet.shrunkToast", { w: ltr(trim(wajab)) }));
  });
  const grow = fixButton("sheet.grow", () => {
    if (store.isLocked(SHEET_LOCK)) {
      // Tells the user about the lock instead of growing the sheet.
      store.lockedTry(SHEET_LOCK);
      return;
    }
    // Rounded up, so that the sheet is never smaller than the content: a width of 100.2 gives 101.
    store.setSheetSize(Math.ceil(store.built.content.width), Math.ceil(store.built.content.height), true);
    fitSoon();
  });
  const restack = fixButton("sheet.restack", () => {
    store.setParams({ sheetFlow: 1 }, true);
    fitSoon();
  });

  // Nothing has been searched yet, so the two fixes that depend on the search start out
  // unavailable.
  shrink.disabled = true;
  restack.hidden = true;

  // The key serves only to tell whether a new search is due. `searchFixes` reads its input from
  // the store itself.
  const search = rememberLast((_key: string) => searchFixes(store));
  return {
    buttons: [shrink, grow, restack],
    // A getter, because a plain property would keep the `undefined` from the moment the object was
    // made.
    get shrinkTo() {
      return shrinkTo;
    },
    refresh() {
      // The search builds the whole template up to twenty times, which no frame of a drag has time for.
      if (store.isDragging) return;
      const found = search(searchKey(store));
      shrinkTo = found.shrinkTo;
      restack.hidden = !found.fitsStacked;
      shrink.disabled = shrinkTo === null;
      shrink.title = shrink.disabled ? whyNoShrink(store) : t("sheet.shrinkTip");
      grow.disabled = store.isLocked(SHEET_LOCK);
      grow.title = t(grow.disabled ? "lock.growLocked" : "sheet.growTip");
    },
  };
}

/**
 * The locks are part of the key because they limit which parameters the search for a smaller size
 * may change.
 */
function searchKey({ state: { params }, built: { content }, lockedIds }: Store): string {
  const { sheetWidth, sheetHeight, wajab, sheetFlow } = params;
  return [sheetWidth, sheetHeight, wajab, sheetFlow, content.width, content.height, ...lockedIds].join();
}

function searchFixes(store: Store) {
  const { params, locked } = store.state;
  // A function, so that the extra build of the template is made only if the pieces are not stacked
  // already. If they are, `fitsStacked` is false and the button stays hidden.
  const stackedContent = () => buildStored(balochiSet, { ...params, sheetFlow: 1 }).content;
  return {
    shrinkTo: shrinkToFitWajab(withinRanges(params), (key) => isLockedKey(locked, key)),
    fitsStacked: !isStacked(store) && !overhangOf(stackedContent(), store.built.sheet),
  };
}
