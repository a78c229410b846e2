import {
  MAX_TAPPE_CODE_LENGTH,
  MAX_TAPPE_NAME_LENGTH,
  MAX_TAPPE_PATHS_PER_TILE,
  MAX_TILE_WIRE_CHARS,
  TAPPE_CODE_PATTERN,
  type TappeTileKind,
} from "#shared/constants/patterns.ts";
import { isRecord, textOf } from "#shared/utils/unknown-values.ts";

/* Reads the tiles of a library file or a design file. Nothing in such a file is trusted. */

type FileRefusal = "too-big" | "not-json" | "setups-only" | "unknown" | "no-tiles";

export type EntryProblem =
  | "no-paths"
  | "bad-path"
  | "bad-size"
  | "bad-code"
  | "code-too-long"
  | "duplicate-in-file"
  | "too-large";

/** The fields of a tile that a batch sends. */
export interface WireTile {
  readonly name: string;
  readonly code: string;
  readonly kind: TappeTileKind;
  readonly widthUnits: number;
  readonly heightUnits: number;
  readonly paths: readonly string[];
  readonly meta?: Readonly<Record<string, number | boolean>>;
}

export interface ParsedTile extends WireTile {
  /** Its position in the file's list. */
  readonly index: number;
  /** A tile with any problem is not imported. */
  readonly problems: readonly EntryProblem[];
  /** The length of its wire form, in characters. */
  readonly bytes: number;
}

export type ParsedLibrary =
  | { readonly ok: true; readonly tiles: readonly ParsedTile[] }
  | { readonly ok: false; readonly reason: FileRefusal };

type Entry = Readonly<Record<string, unknown>>;

export const MAX_IMPORT_FILE_BYTES = 25 * 1024 * 1024;

/** A few megabytes of empty entries would otherwise take gigabytes to preview. */
const MAX_ENTRIES = 50_000;

/** Only a quick check: the write validates the full grammar. */
const PATH_ALPHABET = /^[MLCZmlcz\deE+\-.,\s]+$/;
const CODE_PATTERN = new RegExp(TAPPE_CODE_PATTERN);
const UPLOAD_ID = /^upload-\d+$/;
const META_NUMBERS = ["sourceWidthPx", "sourceHeightPx", "periodPx", "threshold"];

const refused = (reason: FileRefusal): ParsedLibrary => ({ ok: false, reason });

export async function readLibraryFile(file: {
  readonly size: number;
  text(): Promise<string>;
}): Promise<ParsedLibrary> {
  if (file.size > MAX_IMPORT_FILE_BYTES) return refused("too-big");
  return file.text().then(
    (text) => parseLibraryText(text, file.size),
    () => refused("not-json"),
  );
}

export function parseLibraryText(text: string, size = text.length): ParsedLibrary {
  if (size > MAX_IMPORT_FILE_BYTES) return refused("too-big");
  let content: unknown;
  try {
    content = JSON.parse(text);
  } catch {
    return refused("not-json");
  }
  const file = isRecord(content) ? content : { tiles: content };
  if (!Array.isArray(file.tiles)) {
    return refused(Array.isArray(file.setups) || file.format === "tappe-setups" ? "setups-only" : "unknown");
  }
  if (file.tiles.length > MAX_ENTRIES) return refused("too-big");
  const seenCodes = new Set<string>();
  const tiles = file.tiles.flatMap((entry: unknown, index) => {
    if (!isRecord(entry)) return [];
    const tile = tileOf(entry);
    const bytes = JSON.stringify(tile).length;
    const problems = problemsOf(tile, bytes, seenCodes);
    seenCodes.add(tile.code.toLowerCase());
    return [{ ...tile, index, problems, bytes }];
  });
  return tiles.length > 0 ? { ok: true, tiles } : refused("no-tiles");
}

function tileOf(entry: Entry): WireTile {
  const code = codeFrom(entry);
  return {
    name: (textOf(entry.name)?.trim() || code).slice(0, MAX_TAPPE_NAME_LENGTH),
    code,
    kind: entry.kind === "motif" ? "motif" : "strip",
    widthUnits: finiteOf(entry.widthUnits) ?? 0,
    heightUnits: finiteOf(entry.heightUnits) ?? 0,
    paths: Array.isArray(entry.paths) ? entry.paths.filter((path) => typeof path === "string") : [],
    ...(isRecord(entry.meta) && { meta: metaOf(entry.meta) }),
  };
}

/** The ids that the builder gives to uploads mean nothing to a cashier, so the name is preferred to those. */
function codeFrom(entry: Entry): string {
  const code = textOf(entry.code)?.trim();
  if (code) return code;
  const id = typeof entry.id === "number" ? String(entry.id) : (textOf(entry.id) ?? "");
  return (id && !UPLOAD_ID.test(id) ? id : (textOf(entry.name) ?? id)).trim();
}

function metaOf(meta: Entry): NonNullable<WireTile["meta"]> {
  const facts: Record<string, number | boolean> = {};
  for (const key of META_NUMBERS) {
    const value = finiteOf(meta[key]);
    if (value !== undefined) facts[key] = value;
  }
  if (typeof meta.watermarkMasked === "boolean") facts.watermarkMasked = meta.watermarkMasked;
  return facts;
}

function problemsOf(tile: WireTile, bytes: number, seenCodes: ReadonlySet<string>): EntryProblem[] {
  const { code, paths } = tile;
  const checks: [EntryProblem, boolean][] = [
    ["no-paths", paths.length === 0],
    ["bad-path", paths.some((path) => !PATH_ALPHABET.test(path))],
    ["bad-size", tile.widthUnits <= 0 || tile.heightUnits <= 0],
    ["bad-code", !CODE_PATTERN.test(code)],
    ["code-too-long", code.length > MAX_TAPPE_CODE_LENGTH],
    ["duplicate-in-file", code !== "" && seenCodes.has(code.toLowerCase())],
    ["too-large", bytes > MAX_TILE_WIRE_CHARS || paths.length > MAX_TAPPE_PATHS_PER_TILE],
  ];
  return checks.flatMap(([problem, holds]) => (holds ? [problem] : []));
}

/** Lists and objects are not converted: one with a member named "toString" would throw. */
function finiteOf(value: unknown): number | undefined {
  const number = typeof value === "object" && value !== null ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : undefined;
}
