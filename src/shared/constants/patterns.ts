import type { BusinessLine } from "#shared/constants/business-lines.ts";

/** A strip is repeated along a lane, and a motif is stamped. */
export const TAPPE_TILE_KINDS = ["strip", "motif"] as const;
export type TappeTileKind = (typeof TAPPE_TILE_KINDS)[number];

/** Sizes are shown in one of these and always stored in millimetres. */
export const TAPPE_UNITS = ["mm", "cm", "in"] as const;
export type TappeUnit = (typeof TAPPE_UNITS)[number];

/** What fills a link group of a set: the code typed in a field of the order form, one fixed tile, or nothing. */
export const TAPPE_BINDING_SOURCES = ["field", "fixed", "none"] as const;

/**
 * The pseudo link group of the binding whose input chooses the set itself, by name. It is read from the line's default
 * set.
 */
export const TAPPE_SET_CHOICE_GROUP = "@set";

/** The lines whose garments carry a pattern set. */
export const TAPPE_SET_BUSINESS_LINES = ["tappe"] as const satisfies readonly BusinessLine[];

/** Ends the codes of caps. Nobody types it: a typed code is sought with it first. */
export const CAP_VARIANT = "K";

/** A library is a logical name, never a path: each terminal maps it to a folder of its own. */
export const TAPPE_LIBRARY_PATTERN = "^[a-z0-9-]+$";
/** No slash, backslash or dot: codes become parts of file names. */
export const TAPPE_CODE_PATTERN = "^[^/\\\\.]+$";
/** Checks only the characters. `tappePathProblem` checks the syntax. */
export const TAPPE_PATH_ALPHABET_PATTERN = "^[MLCZ0-9eE+\\-., \\t\\r\\n]*$";

/** Why a revision of a garment's design was saved: with the order, or by an amendment that changed the drawing. */
export const GARMENT_DESIGN_CAUSES = ["order", "amend"] as const;

// ── Tiles ────────────────────────────────────────────────────────────────────

export const MAX_TAPPE_NAME_LENGTH = 120;
export const MAX_TAPPE_CODE_LENGTH = 64;
export const MAX_TAPPE_LIBRARY_LENGTH = 64;
export const MAX_TAPPE_PATHS_PER_TILE = 2000;
export const MAX_TAPPE_PATH_LENGTH = 200_000;
export const MAX_TAPPE_TILE_TOTAL_PATH_CHARS = 1_000_000;
/** The largest tile that fits in one push to head office, in characters of JSON. */
export const MAX_TILE_WIRE_CHARS = 900_000;
export const MAX_TAPPE_COORDINATE = 10_000_000;
export const MIN_TAPPE_TILE_UNITS = 0.001;
export const MAX_TAPPE_TILE_UNITS = 1_000_000;
export const MAX_TAPPE_SOURCE_PX = 1_000_000;
export const MAX_TAPPE_THRESHOLD = 255;

// ── Sets ─────────────────────────────────────────────────────────────────────

export const MAX_TAPPE_KEY_LENGTH = 80;
export const MAX_TAPPE_PARAMS = 200;
export const MAX_TAPPE_PARAM_VALUE = 1_000_000;
export const MAX_TAPPE_GROUP_BINDINGS = 200;
export const MAX_TAPPE_PARAM_BINDINGS = 200;
export const MAX_TAPPE_LINK_MAP_ENTRIES = 1000;
export const MAX_TAPPE_LOCKED_FRAMES = 50;
export const MAX_TAPPE_CODE_ALIASES = 2000;

// ── Designs frozen onto garments ─────────────────────────────────────────────

export const MAX_GARMENT_DESIGN_REVISION = 1000;
export const MAX_GARMENT_DESIGN_TILES = 200;
export const MAX_GARMENT_DESIGN_CODES = 200;
export const MAX_GARMENT_DESIGN_ASSIGNMENTS = 200;
export const MIN_GARMENT_DESIGN_KEY_LENGTH = 8;
export const MAX_GARMENT_DESIGN_KEY_LENGTH = 128;
/** The largest design that fits in one push to head office, in characters of JSON. */
export const MAX_GARMENT_DESIGN_JSON_CHARS = 1_200_000;
