/*
 * Lists the options of the parameters that are stored as numbers, each with a label and often a
 * hint, and maps some of those numbers to layout names. The number connects the two: a value in an
 * option list is also the key in the matching mode table. Other modules compare the same numbers
 * directly, so a value cannot be changed here alone.
 */
import type { FillMode } from "#pattern/template/built-geometry.ts";

export interface ChoiceOption {
  /**
   * The parameter holds this number. Labels can be reworded freely, but renumbering changes the
   * meaning of values already set.
   */
  readonly value: number;
  readonly label: string;
  readonly hint?: string;
  /** The option that is most common in finished work. */
  readonly common?: boolean;
}

export const YOKE_CORNER: readonly ChoiceOption[] = [
  { value: 0, label: "Squared", hint: "Most common in finished work", common: true },
  { value: 1, label: "Stepped", hint: "Classic doch corner" },
  { value: 2, label: "Mitred", hint: "Rare in finished work, fine on a print sheet" },
];

/**
 * Value 0 has no entry in `YOKE_FIELD_MODE`, so looking it up gives undefined: no field layout.
 */
export const YOKE_FIELD: readonly ChoiceOption[] = [
  { value: 0, label: "Empty", hint: "Frames only" },
  { value: 1, label: "Column", hint: "A column of motifs in each half", common: true },
  { value: 2, label: "Grid", hint: "Lattice, Quetta style" },
  { value: 3, label: "All-over", hint: "Dense repeat" },
];

/**
 * The three counts add up to the 677 in the hints, so changing one affects the others. A rectangle
 * has no cap and therefore cuts nothing out of the yoke.
 */
export const POCKET_SHAPE: readonly ChoiceOption[] = [
  { value: 0, label: "Pointed", hint: "Most common — 575 of 677 pockets", common: true },
  { value: 1, label: "Rectangle", hint: "Plain or bib pocket — 97 of 677" },
  { value: 2, label: "Arched", hint: "Rare — 5 of 677" },
];

/**
 * Column is 0 here but 1 for the yoke field and the flanks, so values cannot be carried from one
 * list to another.
 */
export const POCKET_FILL: readonly ChoiceOption[] = [
  { value: 0, label: "Column", hint: "Most common — 414 of 1,004 sets", common: true },
  { value: 1, label: "Single medallion", hint: "35 sets" },
  { value: 2, label: "Grid", hint: "63 sets" },
  { value: 3, label: "All-over", hint: "144 sets" },
  { value: 4, label: "Zigzag", hint: "Rare — 14 sets; zigzag usually sits BESIDE the pocket" },
];

/**
 * Value 0 means no fixed number, and the fill then has no `count`. It does not mean an empty
 * pocket.
 */
export const POCKET_COUNT: readonly ChoiceOption[] = [
  { value: 0, label: "As many as fit", hint: "Fills the pocket length" },
  { value: 1, label: "1", hint: "One medallion" },
  { value: 2, label: "2" },
  { value: 3, label: "3", hint: "Odd counts are common", common: true },
];

/**
 * Any value with an entry in `FLANK_MODE` makes `build` reserve the yoke's width beside a pocket,
 * even when the yoke is off.
 */
export const FLANK: readonly ChoiceOption[] = [
  { value: 0, label: "None", hint: "Most common — 628 of 1,004 sets", common: true },
  { value: 1, label: "Straight column", hint: "180 sets" },
  { value: 2, label: "Staggered", hint: "134 sets — diamonds or rosettes either side of the pocket" },
  { value: 3, label: "Vine-like", hint: "59 sets — scattered vine/tree column" },
];

/**
 * `build` adds a hem only above 0. `bands.ts` repeats 2 and 3 as constants: 2 takes its lane count
 * from `daamanLanes`, while 1 and 3 have one lane and 3 adds the peaks.
 */
export const HEM: readonly ChoiceOption[] = [
  { value: 0, label: "None", hint: "Often absent in photos" },
  {
    value: 1,
    label: "Single band",
    hint: "One strip — about level with peaks in the Pinterest sample (27 vs 28)",
    common: true,
  },
  { value: 2, label: "Multi band", hint: "Several strips" },
  { value: 3, label: "Band with peaks", hint: "Triangle teeth along the top edge" },
];

/**
 * The choice decides where the teeth end up: 0 yields polygons among the solids, 1 yields stamps.
 */
export const HEM_CAP_ART: readonly ChoiceOption[] = [
  { value: 0, label: "Solid peaks", hint: "Black triangle teeth", common: true },
  { value: 1, label: "Motif caps", hint: "A motif from the library in place of each tooth" },
];

/**
 * On a new set with motif caps, 0 gives 15 caps and 1 gives 16.
 */
export const HEM_CAP_MIDDLE: readonly ChoiceOption[] = [
  { value: 0, label: "A cap in the middle", hint: "An odd number of caps", common: true },
  { value: 1, label: "A gap in the middle", hint: "An even number of caps" },
];

export const BACK_BUTI_LAYOUT: readonly ChoiceOption[] = [
  { value: 0, label: "Zigzag", hint: "Every other row offset half a step", common: true },
  { value: 1, label: "In rows", hint: "Straight rows and columns" },
  { value: 2, label: "Triangle", hint: "One motif fewer on each row going up" },
  { value: 3, label: "One each side", hint: "One motif at each side edge of every row" },
];

export const BACK_NECK: readonly ChoiceOption[] = [
  { value: 0, label: "Square", hint: "Most common — 13 of 22 back neck trims", common: true },
  { value: 1, label: "Round", hint: "8 of 22 back neck trims" },
];

/**
 * A fixed size changes only the reported sheet; the pieces stay where they are.
 */
export const SHEET_MODE: readonly ChoiceOption[] = [
  { value: 0, label: "Fit to the pieces", hint: "The sheet is as big as the pieces need", common: true },
  { value: 1, label: "Fixed size", hint: "You set the sheet width and height" },
];

/**
 * For a new set, side by side needs 1158 by 1060 and stacked 584 by 2062.
 */
export const SHEET_FLOW: readonly ChoiceOption[] = [
  { value: 0, label: "Side by side", hint: "Sleeves and trouser cuffs beside the yoke", common: true },
  { value: 1, label: "Stacked", hint: "Sleeves and trouser cuffs below the hem — a narrower, taller sheet" },
];

export const CORNER_FIT: readonly ChoiceOption[] = [
  { value: 0, label: "Natural repeats", hint: "Repeats keep their length; corners may cut the motif" },
  {
    value: 1,
    label: "Centred motif",
    hint: "Whole motif on the corner when it fits without visible stretch",
    common: true,
  },
  { value: 2, label: "Always centred", hint: "Every corner centred; short sides may look stretched" },
];

/**
 * Spreading `false` adds nothing, so the option that is not common has no `common` key at all. The
 * hint belongs to On only.
 */
export const OFF_ON = (hint: string, common: "off" | "on"): readonly ChoiceOption[] => [
  { value: 0, label: "Off", ...(common === "off" && { common: true }) },
  { value: 1, label: "On", hint, ...(common === "on" && { common: true }) },
];

/** The layout that each value of a choice stands for. */
type ModeByValue<Mode> = Readonly<Partial<Record<number, Mode>>>;

export const YOKE_FIELD_MODE: ModeByValue<"column" | "grid" | "allover"> = { 1: "column", 2: "grid", 3: "allover" };

/**
 * Every pocket fill has a layout, including 0. Only `scatter` is excluded, which the flanks use.
 */
export const POCKET_FILL_MODE: ModeByValue<Exclude<FillMode, "scatter">> = {
  0: "column",
  1: "medallion",
  2: "grid",
  3: "allover",
  4: "zigzag",
};

export const FLANK_MODE: ModeByValue<"column" | "zigzag" | "scatter"> = { 1: "column", 2: "zigzag", 3: "scatter" };

/**
 * Keys must stay in step with the values in `BACK_BUTI_LAYOUT`. These names are not all
 * `FillMode`s: `rows`, `triangle` and `sided` exist only for the back.
 */
export const BACK_BUTI_MODE: ModeByValue<"zigzag" | "rows" | "triangle" | "sided"> = {
  0: "zigzag",
  1: "rows",
  2: "triangle",
  3: "sided",
};
