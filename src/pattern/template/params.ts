/*
 * Holds the table of a design's parameters and turns sparse stored values into the complete set
 * that the build reads. The rows are made by `length`, `count` and `choice`, which fix how a value
 * may vary, and the key types are derived from the same rows, so a new row also extends
 * `CompleteParams`. `completeParams` fills gaps but does not clamp or round; `clampParam` does
 * that, and has to run before values reach the build.
 */
import {
  type ChoiceOption,
  BACK_BUTI_LAYOUT,
  BACK_NECK,
  CORNER_FIT,
  FLANK,
  HEM,
  HEM_CAP_ART,
  HEM_CAP_MIDDLE,
  OFF_ON,
  POCKET_COUNT,
  POCKET_FILL,
  POCKET_SHAPE,
  SHEET_FLOW,
  SHEET_MODE,
  YOKE_CORNER,
  YOKE_FIELD,
} from "#pattern/template/choices.ts";

/** A piece's group has the id of the frame that shows it. */
type ParamGroup = "sheet" | "size" | PieceGroup;
/**
 * These names are also the prefixes of parameter keys: `laneSetOf` reads `jeegLanes`,
 * `jeegLaneWidth` and `jeegLaneGap` for "jeeg". Renaming one therefore renames keys in stored
 * designs and the ids that locks use.
 */
export type PieceGroup = "jeeg" | "pendul" | "daaman" | "aasteen" | "shalwar" | "back";

export interface ParamDef<Key extends string = string> {
  /**
   * The name under which designs store the value. A renamed key makes older designs fall back to
   * the default.
   */
  readonly key: Key;
  /** English. The text before the first colon names the group. */
  readonly label: string;
  /**
   * Stands in for a missing value, so changing it also changes the stored designs that lack the
   * key.
   */
  readonly default: number;
  /**
   * Both limits are allowed values.
   */
  readonly min: number;
  readonly max: number;
  /**
   * Not enforced by `clampParam`, which lets a length of 14.3 pass although its step is 0.5.
   */
  readonly step: number;
  /**
   * Also names the lock that holds the parameter, if it is lockable. The "size" group has no lock.
   */
  readonly group: ParamGroup;
  /** Lengths are millimetres, except `wajab`. */
  readonly kind: "length" | "count" | "choice";
  /**
   * Set by `choice` only.
   */
  readonly options?: readonly ChoiceOption[];
}

/** A design's values. It may lack keys, which then take their defaults, and may hold keys of no parameter. */
export type ParamMap = Readonly<Record<string, number>>;

/**
 * The helpers below are function declarations because this table calls them while the module
 * loads; as `const` arrows they would not be initialised yet. The array has no type annotation,
 * since one with plain string keys would lose the literal keys that `ParamKey` collects. The
 * defaults of scaled sizes have to agree with `sizedParams(5)`.
 */
const ROWS = [
  length("margin", "sheet", "Sheet margin", 12, 0, 60),
  length("frameGap", "sheet", "Gap between frames", 14, 4, 120),
  choice("sheetMode", "sheet", "Sheet size mode", 0, SHEET_MODE),
  choice("sheetFlow", "sheet", "Sheet layout", 0, SHEET_FLOW),
  choice("cornerFit", "sheet", "Corners", 1, CORNER_FIT),
  choice("includeJeeg", "sheet", "Pieces in the set: yoke (jeeg)", 1, OFF_ON("In the set", "on")),
  choice("includePendul", "sheet", "Pieces in the set: pocket (pendul)", 1, OFF_ON("In the set", "on")),
  choice("includeDaaman", "sheet", "Pieces in the set: hem (daaman)", 1, OFF_ON("In the set", "on")),
  choice("includeAasteen", "sheet", "Pieces in the set: sleeves (aasteen)", 1, OFF_ON("In the set", "on")),
  choice("includeShalwar", "sheet", "Pieces in the set: trouser cuffs (shalwar)", 1, OFF_ON("In the set", "on")),
  choice("includeBack", "sheet", "Pieces in the set: back (pusht)", 0, OFF_ON("In the set", "on")),
  length("sheetWidth", "sheet", "Sheet width (fixed size)", 1120, 100, 3000),
  length("sheetHeight", "sheet", "Sheet height (fixed size)", 1300, 100, 10000),

  length("wajab", "size", "Whole set size (wajab)", 5, 2.5, 7, 0.25),

  length("jeegWidth", "jeeg", "Yoke (jeeg): outer width", 560, 200, 900),
  length("jeegHeight", "jeeg", "Yoke (jeeg): outer height", 470, 150, 700),
  length("neckWidth", "jeeg", "Yoke (jeeg): neck opening width", 160, 40, 300),
  length("neckDepth", "jeeg", "Yoke (jeeg): neck opening depth", 130, 30, 260),
  length("centreWidth", "jeeg", "Yoke (jeeg): centre strip width", 26, 8, 80),
  ...laneParams("jeeg", "Yoke (jeeg)", 3, 9),
  paddingParam("jeeg", "Yoke (jeeg)"),
  choice("yokeCorner", "jeeg", "Yoke (jeeg): outer corner", 0, YOKE_CORNER),
  length("yokeCornerSize", "jeeg", "Yoke (jeeg): corner cut size", 40, 12, 90),
  choice("yokeField", "jeeg", "Yoke (jeeg): field inside the frames", 1, YOKE_FIELD),
  length("yokeKudokLower", "jeeg", "Yoke (jeeg): lower corner square", 0, 0, 120),
  length("yokeKudokUpper", "jeeg", "Yoke (jeeg): upper corner square", 0, 0, 120),

  length("pendulWidth", "pendul", "Pocket (pendul): outer width", 270, 60, 400),
  length("pendulLength", "pendul", "Pocket (pendul): outer height (with cap)", 580, 100, 1000),
  length("pocketCap", "pendul", "Pocket (pendul): cap (triangle) height", 90, 20, 260),
  length("pocketInset", "pendul", "Pocket (pendul): into the yoke", 260, -30, 260),
  ...laneParams("pendul", "Pocket (pendul)", 3, 8),
  paddingParam("pendul", "Pocket (pendul)"),
  choice("pocketShape", "pendul", "Pocket (pendul): shape", 0, POCKET_SHAPE),
  choice(
    "separateTriangle",
    "pendul",
    "Pocket (pendul): separate triangle piece",
    0,
    OFF_ON("Sold separately in some Iranian kits", "off"),
  ),
  choice("pocketFill", "pendul", "Pocket (pendul): inside", 0, POCKET_FILL),
  choice("pocketCount", "pendul", "Pocket (pendul): motifs in the column", 3, POCKET_COUNT),
  choice(
    "pocketStem",
    "pendul",
    "Pocket (pendul): stem joining the motifs",
    0,
    OFF_ON("Thin line between medallions", "off"),
  ),
  length("pocketMotif", "pendul", "Pocket (pendul): motif size", 120, 20, 260),
  length("pocketGap", "pendul", "Pocket (pendul): gap between motifs", 12, 0, 60),
  choice("flankMotifs", "pendul", "Body beside the pocket: flank motifs", 0, FLANK),
  length("flankOffsetX", "pendul", "Flank motifs: sideways position", 0, -150, 150),
  length("flankStart", "pendul", "Flank motifs: start below the yoke", 0, -150, 300),
  length("flankGap", "pendul", "Flank motifs: gap between motifs", 12, -30, 120),
  length("flankWidth", "pendul", "Flank motifs: column width", 0, 0, 300),

  choice("hemStyle", "daaman", "Hem (daaman): style", 1, HEM),
  length("daamanLength", "daaman", "Hem band (daaman): length", 560, 100, 1000),
  ...laneParams("daaman", "Hem band (daaman)", 3, 10),
  length("hemPeakSize", "daaman", "Hem peaks: tooth width", 34, 14, 80),
  choice("hemCapArt", "daaman", "Hem peaks: drawn as", 0, HEM_CAP_ART),
  length("hemCapGap", "daaman", "Hem caps: gap between caps", 0, -30, 120),
  choice("hemCapMiddle", "daaman", "Hem caps: what sits in the middle", 0, HEM_CAP_MIDDLE),

  length("aasteenLength", "aasteen", "Sleeve band (aasteen): length", 520, 100, 900),
  ...laneParams("aasteen", "Sleeve band (aasteen)", 3, 10),
  choice(
    "butiOnSleeves",
    "aasteen",
    "Sleeve (aasteen): spot motifs (buti)",
    0,
    OFF_ON("Rows of spot motifs above each cuff", "off"),
  ),
  length("butiSize", "aasteen", "Spot motif (buti): box size", 40, 10, 100),
  length("butiSpacing", "aasteen", "Spot motif (buti): spacing", 150, 40, 300),

  length("shalwarLength", "shalwar", "Trouser cuff band (shalwar): length", 520, 100, 800),
  ...laneParams("shalwar", "Trouser cuff band (shalwar)", 2, 10),
  choice(
    "butiOnShalwar",
    "shalwar",
    "Trouser cuff (shalwar): spot motifs (buti)",
    0,
    OFF_ON("Rows of spot motifs above each trouser cuff", "off"),
  ),
  choice(
    "shalwarPeaks",
    "shalwar",
    "Trouser cuff (shalwar): peaks like the hem",
    0,
    OFF_ON("Matches a peaked hem", "off"),
  ),

  length("backWidth", "back", "Back (pusht): width", 560, 200, 900),
  length("backLength", "back", "Back (pusht): length", 840, 200, 1400),
  choice("backNeckShape", "back", "Back (pusht): neckline", 0, BACK_NECK),
  length("backNeckWidth", "back", "Back (pusht): neck opening width", 180, 40, 400),
  length("backNeckDepth", "back", "Back (pusht): neck opening depth", 50, 10, 200),
  choice(
    "backNeckTrim",
    "back",
    "Back (pusht): neck trim",
    1,
    OFF_ON("22 of 69 embroidered backs — a thin trim round the neckline", "on"),
  ),
  choice(
    "backSideColumns",
    "back",
    "Back (pusht): side columns",
    1,
    OFF_ON("32 of 69 — the side strips carried round to the back", "on"),
  ),
  length("backSideInset", "back", "Back (pusht): side columns, distance from the edge", 60, 0, 300),
  choice(
    "backHem",
    "back",
    "Back (pusht): hem band",
    1,
    OFF_ON("50 of 69 — the hem carried round; follows the hem style", "on"),
  ),
  choice(
    "backButi",
    "back",
    "Back (pusht): spot motifs (buti)",
    1,
    OFF_ON("46 of 69 — sparse spot motifs on the plain field", "on"),
  ),
  length("backButiSpacing", "back", "Back (pusht): spot motif spacing", 130, 50, 300),
  choice("backButiLayout", "back", "Back (pusht): spot motif layout", 0, BACK_BUTI_LAYOUT),
  count("backButiBase", "back", "Back (pusht): motifs in the bottom row", 5, 1, 9),
  length("backButiGapY", "back", "Back (pusht): spot motif row spacing", 130, 50, 300),
  length("backButiStart", "back", "Back (pusht): spot motifs start above the hem", 0, 0, 400),
  choice("backCentre", "back", "Back (pusht): centre column of motifs", 0, OFF_ON("Rare — 6 of 69 backs", "off")),
  ...laneParams("back", "Back (pusht)", 1, 6),
  paddingParam("back", "Back (pusht)"),
];

/**
 * The union of the literal keys in the table, including those that `laneParams` and `paddingParam`
 * put together from a group's name.
 */
type ParamKey = (typeof ROWS)[number]["key"];
export type CompleteParams = Readonly<Record<ParamKey, number>>;

/** In display order, which is also the order of stored lists. */
export const PARAMS: readonly ParamDef<ParamKey>[] = ROWS;

/**
 * Typed by plain strings, so that keys from stored data can be looked up; an unknown key gives
 * `undefined`.
 */
export const PARAM_BY_KEY: ReadonlyMap<string, ParamDef> = new Map(PARAMS.map((param) => [param.key, param]));

/** The parameter's default stays 0, so that a set saved before the back existed does not gain one. */
const NEW_SET_OVERRIDES = { includeBack: 1 };

/**
 * Only missing values are replaced: a stored 0 stays 0. Keys of no parameter are dropped, because
 * the result is built from the table. The back's row spacing never takes its own default: `{
 * backButiSpacing: 90 }` gives 90 for both spacings, and an empty design gives 130 through the
 * column spacing.
 */
export function completeParams(params: ParamMap): CompleteParams {
  const complete = Object.fromEntries(
    PARAMS.map((param) => [param.key, params[param.key] ?? param.default]),
  ) as CompleteParams;
  // Sets from before the row spacing existed space the back's rows like its columns.
  return { ...complete, backButiGapY: params.backButiGapY ?? complete.backButiSpacing };
}

/** Returns a design's value or, if it lacks one, what the build uses instead. */
export const paramValue = (params: ParamMap, key: string): number | undefined =>
  params[key] ?? (completeParams(params) as ParamMap)[key];

/**
 * For designs that start fresh. A stored design goes through `completeParams` directly, which
 * leaves a missing back switched off.
 */
export const newSetParams = (): CompleteParams => completeParams(NEW_SET_OVERRIDES);

/** Returns the nearest value that the parameter allows. The build relies on its callers for this. */
export const clampParam = (param: ParamDef, value: number): number =>
  Math.min(param.max, Math.max(param.min, param.kind === "length" ? value : Math.round(value)));

/**
 * Reads one switch without completing the whole design. A key that is neither stored nor in the
 * table counts as included, through the final 1.
 */
export const pieceIncluded = (params: ParamMap, key: string): boolean =>
  Math.round(params[key] ?? PARAM_BY_KEY.get(key)?.default ?? 1) !== 0;

/**
 * `Key` is inferred as the literal that is passed in, which is what keeps the table's keys exact.
 * Lengths keep their fractions in `clampParam`; the step defaults to whole millimetres.
 */
function length<Key extends string>(
  key: Key,
  group: ParamGroup,
  label: string,
  value: number,
  min: number,
  max: number,
  step = 1,
): ParamDef<Key> {
  return { key, label, default: value, min, max, step, group, kind: "length" };
}

/**
 * Like a length in its limits, but `clampParam` rounds it to a whole number.
 */
function count<Key extends string>(
  key: Key,
  group: ParamGroup,
  label: string,
  value: number,
  min: number,
  max: number,
): ParamDef<Key> {
  return { key, label, default: value, min, max, step: 1, group, kind: "count" };
}

/**
 * The limits come from the options, so an added option widens the range by itself. The values
 * should be whole and without gaps: with options 0 and 2, `clampParam` would let 1 pass. An empty
 * list would give infinite limits in the wrong order.
 */
function choice<Key extends string>(
  key: Key,
  group: ParamGroup,
  label: string,
  value: number,
  options: readonly ChoiceOption[],
): ParamDef<Key> {
  const values = options.map((option) => option.value);
  return {
    key,
    label,
    default: value,
    min: Math.min(...values),
    max: Math.max(...values),
    step: 1,
    group,
    kind: "choice",
    options,
  };
}

/**
 * Returns rows to spread into the table, so that pieces differ only in their number of lanes. The
 * limits do not look at each other: a gap of -5 is allowed beside a width of 3, and `laneSetOf`
 * then raises it to -1.5, half the width. The key endings have to match the ones it reads.
 */
function laneParams<Group extends PieceGroup>(group: Group, name: string, lanes: number, maxLanes: number) {
  return [
    count(`${group}Lanes`, group, `${name}: number of lanes`, lanes, 1, maxLanes),
    length(`${group}LaneWidth`, group, `${name}: lane width (strip height)`, 14, 3, 30, 0.5),
    length(`${group}LaneGap`, group, `${name}: gap between lanes`, 0, -5, 20, 0.5),
  ];
}

/**
 * Returns a single row, so it is not spread. The padding is added to the thickness of the lanes:
 * three lanes of 14 without gaps and a padding of 8 put the working space 50 from the edge.
 */
function paddingParam<Group extends PieceGroup>(group: Group, name: string) {
  return length(`${group}Padding`, group, `${name}: padding (innermost lane to working space)`, 8, 0, 60, 0.5);
}
