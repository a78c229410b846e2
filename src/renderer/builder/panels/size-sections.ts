/*
 * Builds the two sections that size the whole set: one scales the pieces by a single wajab number,
 * the other chooses between a sheet that fits the pieces and a fixed one. The controls write to
 * the store, and a change of size then schedules the context's `fit`. Display goes the other way:
 * updates added to `live` read the store again, so slider, fields and chips agree whichever of
 * them made the change. Lengths are stored in millimetres and converted only for fields and texts.
 */
import { fromUnit, toUnit, unitStep } from "#pattern/export/units.ts";
import { ltr, t } from "#pattern/strings/lookup.ts";
import { trE } from "#pattern/strings/template-texts.ts";
import { SHEET_LOCK } from "#pattern/template/locks.ts";
import { sheetOverhang } from "#pattern/template/overhang.ts";
import { PARAM_BY_KEY, type ParamDef, type ParamMap } from "#pattern/template/params.ts";
import { PRESETS, sizedParams, WAJAB_MAX, WAJAB_MIN, WAJAB_STEP, wajabOf } from "#pattern/template/sizing.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { h, type Props, setPressed, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { keepLive, type LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { lockNote, lockToggle } from "#ui/builder/panels/locks.ts";
import {
  isStacked,
  lockedPieces,
  overflowFixes,
  overhangMessage,
  soon,
  whyNoShrink,
} from "#ui/builder/panels/overflow.ts";
import { numberField, numberLabel, onSlide } from "#ui/builder/panels/size-controls.ts";
import { isFixedSheet } from "#ui/builder/store/state.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { fmt, sizeText, trim, unitLabel } from "#ui/builder/units.ts";

/* Two sections of the whole-set view. They read the locks once: the inspector builds them anew when those change. */

export interface SizeContext {
  readonly inst: Inst;
  readonly store: Store;
  readonly toast: (message: string) => void;
  /**
   * Run through `soon` after a change of size, not directly.
   */
  readonly fit: () => void;
  /** The inspector's row for one length. */
  readonly sizeRow: (param: ParamDef) => HTMLElement;
}

/**
 * Widths in millimetres: 1120 is shown as 112 in cm.
 */
const ROLLS = [1000, 1120, 1500];
/**
 * Upright, in millimetres. A paper sets both sides of the sheet, a roll only the width.
 */
const PAPERS = [
  { key: "sheet.a1", width: 594, height: 841 },
  { key: "sheet.a0", width: 841, height: 1189 },
];

/**
 * The slider writes at every step and commits on release, while the field and the preset chips
 * write once for each change.
 */
export function wajabSection({ inst, store, fit }: SizeContext, live: LiveUpdates): HTMLElement {
  const fitSoon = soon(inst, fit);
  const current = () => wajabOf(store.state.params);
  const commit = (wajab: number) => {
    // With `true` the change becomes an undo step. The slider's steps pass `false`, so one undo
    // takes back a whole slide.
    store.setWajab(wajab, true);
    fitSoon();
  };
  const whyFixed = store.garment?.whyFixed("wajab");
  // Without a garment, or where its rules give no reason, the size is free.
  const disabled = whyFixed !== undefined;
  // Shared by the slider and the field, so that dragging and the arrow keys use the same limits
  // and step.
  const range = { min: WAJAB_MIN, max: WAJAB_MAX, step: WAJAB_STEP, "aria-label": t("insp.wajab") };
  const slider = h("input", { type: "range", id: inst.uid("wajab-slider"), disabled, ...range });
  onSlide(slider, (wajab) => store.setWajab(wajab, false), commit);
  const field = numberField(inst, live, {
    props: { id: inst.uid("p-wajab"), readOnly: disabled, ...range },
    read: current,
    // A slider lands on its steps by itself, but a typed number may lie between them: 4.1 becomes
    // 4.
    write: (typed) => commit(Math.round(typed / WAJAB_STEP) * WAJAB_STEP),
  });

  const presets = Object.entries(PRESETS).map(([name, sizes]) => {
    const onclick = () => {
      store.applyParams(sizes);
      fitSoon();
    };
    return chip(live, trE(name), () => store.matchesPreset(sizes), { title: t("insp.wajabTip"), disabled, onclick });
  });
  const customNote = h("p", { class: "note" }, t("size.custom"));
  keepLive(live, () => {
    slider.value = String(current());
    // Compares the stored sizes with those that this wajab would give. A jeegWidth of 600 where 5
    // wajab gives 560 shows the note.
    customNote.hidden = store.matchesPreset(sizedParams(current()));
  });
  // An empty list leaves out the note on locked pieces, also where an answer gives the wajab.
  const held = store.garment?.isAnswered("wajab", current()) ? [] : lockedPieces(store);
  const names = held.map((id) => store.lockLabel(id));
  return h(
    "section",
    { class: "size-section" },
    h("div", { class: "row" }, slider, field, h("span", { class: "unit" }, t("size.wajabUnit"))),
    chipGroup("insp.wajabAria", presets),
    customNote,
    whyFixed && h("p", { class: "note lock-note" }, whyFixed),
    names.length > 0 && h("p", { class: "note lock-note" }, t("lock.keepNote", { names: names.join(", ") })),
    askedNote(inst, live),
  );
}

/** Says what becomes of the pieces' sizes where an order states that of the whole set. */
export function askedNote({ init, store }: Inst, live: LiveUpdates): HTMLElement {
  const note = h("p", { class: "note" });
  keepLive(live, () => {
    // Stays hidden too when the init has no `isSizeAsked`.
    note.hidden = !init.isSizeAsked?.();
    setText(note, t("size.asked", { w: ltr(trim(wajabOf(store.state.params))) }));
  });
  return note;
}

export function sheetSection(context: SizeContext, live: LiveUpdates, unit: TappeUnit): HTMLElement {
  const { store, sizeRow } = context;
  const isFixed = () => isFixedSheet(store.state.params);
  const modes = [
    sheetChip(context, live, { label: t("sheet.fit"), isOn: () => !isFixed(), patch: () => ({ sheetMode: 0 }) }),
    sheetChip(context, live, { label: t("sheet.fixed"), isOn: isFixed, patch: () => store.sheetPin ?? {} }),
  ];
  // A key's place in this list is the `sheetFlow` that its chip sets: 0 for side by side, 1 for
  // stacked.
  const layouts = ["sheet.side", "sheet.stack"].map((key, sheetFlow) =>
    chip(live, t(key), () => Number(isStacked(store)) === sheetFlow, {
      title: t("sheet.layoutTip"),
      // Not a `sheetChip`, so the layout can still change while the sheet's size is locked.
      onclick: () => store.setParams({ sheetFlow }, true),
    }),
  );
  const fitNote = h("p", { class: "note" });
  const fixedBox = h(
    "div",
    { class: "size-section" },
    h(
      "div",
      { class: "sheet-size" },
      lenInput(context, "sheetWidth", unit, live, t("sheet.w")),
      h("span", { class: "unit", "aria-hidden": "true" }, "×"),
      lenInput(context, "sheetHeight", unit, live, t("sheet.h")),
    ),
    h("h4", { class: "sub-head" }, t("sheet.presets")),
    chipGroup("sheet.presets", printChips(context, live, unit)),
    ...roomNotes(context, live, unit),
  );
  keepLive(live, () => {
    const { width, height } = store.built.content;
    // The box and the note swap by `hidden` and are not rebuilt, because their controls have added
    // their updates to `live` once.
    fixedBox.hidden = !isFixed();
    fitNote.hidden = isFixed();
    setText(fitNote, t("sheet.fitNote", { wh: sizeText(width, height, unit), u: unitLabel(unit) }));
  });
  return h(
    "section",
    { class: "size-section" },
    h("div", { class: "chips" }, lockToggle(store, SHEET_LOCK, live, { withText: true }), lockNote(store, SHEET_LOCK)),
    chipGroup("sheet.mode", modes),
    fitNote,
    fixedBox,
    h("h4", { class: "sub-head" }, t("sheet.layout")),
    chipGroup("sheet.layout", layouts),
    sizeRow(paramOf("margin")),
    sizeRow(paramOf("frameGap")),
  );
}

function printChips(context: SizeContext, live: LiveUpdates, unit: TappeUnit): HTMLElement[] {
  const { store } = context;
  const rolls = ROLLS.map((sheetWidth) => {
    const w = `${ltr(fmt(sheetWidth, unit))} ${unitLabel(unit)}`;
    return sheetChip(context, live, {
      label: t("sheet.roll", { w }),
      title: t("sheet.rollTip", { w }),
      // The height is left out, so a fixed sheet 1120 wide matches its roll at any height.
      isOn: () => store.matchesPreset({ sheetMode: 1, sheetWidth }),
      // These chips are shown for a fixed sheet only, which keeps its height.
      patch: () => ({ sheetMode: 1, sheetWidth }),
    });
  });
  const papers = PAPERS.map(({ key, width, height }) => {
    // One object is both compared and written, so a chip shows as pressed for just the values it
    // sets.
    const paper = { sheetMode: 1, sheetWidth: width, sheetHeight: height };
    return sheetChip(context, live, {
      label: t(key),
      title: t("sheet.paperTip", { wh: sizeText(width, height, unit), u: unitLabel(unit) }),
      isOn: () => store.matchesPreset(paper),
      patch: () => paper,
    });
  });
  return [...rolls, ...papers];
}

/** The warning with its fixes while the pieces overhang a fixed sheet, else how much room is left. */
function roomNotes({ inst, store, toast, fit }: SizeContext, live: LiveUpdates, unit: TappeUnit): HTMLElement[] {
  const fixes = overflowFixes(store, soon(inst, fit), toast);
  const sentence = h("p");
  const warning = h(
    "div",
    { class: "note warn", role: "status" },
    sentence,
    h("div", { class: "chips" }, ...fixes.buttons),
  );
  const spareNote = h("p", { class: "note" });
  // An overhang as small as 0.5 mm raises no warning, so the difference can be negative here; it
  // is shown as 0.
  const spare = (side: "width" | "height") =>
    ltr(fmt(Math.max(0, store.built.sheet[side] - store.built.content[side]), unit));
  keepLive(live, () => {
    const overhang = sheetOverhang(store);
    warning.hidden = !overhang;
    spareNote.hidden = overhang !== null;
    if (overhang) {
      // Refreshed before `shrinkTo` is read below, so that the sentence goes by the present
      // overflow.
      fixes.refresh();
      // The reason why the set cannot shrink is added only when `shrinkTo` is null.
      setText(sentence, overhangMessage(overhang, unit) + (fixes.shrinkTo === null ? ` ${whyNoShrink(store)}` : ""));
    } else {
      setText(spareNote, t("sheet.spare", { x: spare("width"), y: spare("height"), u: unitLabel(unit) }));
    }
  });
  return [warning, spareNote];
}

/**
 * One side of the sheet, shown in `unit`. The limits are converted as well, since the arrow keys
 * compare them with the number in the field.
 */
function lenInput({ inst, store, fit }: SizeContext, key: string, unit: TappeUnit, live: LiveUpdates, label: string) {
  const param = paramOf(key);
  const locked = store.isLocked(SHEET_LOCK);
  const input = numberField(inst, live, {
    props: {
      id: inst.uid(`p-${key}`),
      min: trim(toUnit(param.min, unit), 3),
      max: trim(toUnit(param.max, unit), 3),
      step: unitStep(unit),
      readOnly: locked,
      title: locked && t("lock.noteSheet"),
    },
    // A design without this parameter shows its default.
    read: () => toUnit(store.state.params[key] ?? param.default, unit),
    write(typed) {
      // Typing a side also makes the sheet fixed. Six decimals keep the rounding noise of the
      // conversion out of the stored number.
      store.setParams({ sheetMode: 1, [key]: Number(trim(fromUnit(typed, unit), 6)) }, true);
      soon(inst, fit)();
    },
  });
  return h(
    "div",
    { class: locked ? "field locked" : "field" },
    numberLabel(input, label),
    h("div", { class: "row" }, input, h("span", { class: "unit" }, unitLabel(unit))),
  );
}

interface SheetChip {
  readonly label: string;
  readonly title?: string;
  readonly isOn: () => boolean;
  /**
   * Called at the click and not while building, because `sheetPin` may have changed by then.
   */
  readonly patch: () => ParamMap;
}

/** A chip that sets the sheet's size, and so is disabled by its lock. */
function sheetChip({ inst, store, fit }: SizeContext, live: LiveUpdates, { label, title, isOn, patch }: SheetChip) {
  // A locked chip explains itself: its title gives way to the note on the lock.
  const locked = store.isLocked(SHEET_LOCK);
  const onclick = () => {
    store.setParams(patch(), true);
    soon(inst, fit)();
  };
  return chip(live, label, isOn, { disabled: locked, title: locked ? t("lock.noteSheet") : title, onclick });
}

/**
 * A click only writes to the store; the pressed state follows with the next live update. `props`
 * come last and can replace the defaults.
 */
function chip(live: LiveUpdates, label: string, isOn: () => boolean, props: Props): HTMLElement {
  const button = h("button", { type: "button", class: "chip", ...props }, label);
  keepLive(live, () => setPressed(button, isOn()));
  return button;
}

const chipGroup = (labelKey: string, chips: readonly HTMLElement[]) =>
  h("div", { class: "chips", role: "group", "aria-label": t(labelKey) }, ...chips);

/**
 * The key must exist in the map, because `!` quiets the type checker and checks nothing at run
 * time.
 */
const paramOf = (key: string): ParamDef => PARAM_BY_KEY.get(key)!;
