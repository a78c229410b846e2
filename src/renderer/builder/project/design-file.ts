import type { EngineTile } from "#pattern/render/tile.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { isRecord, textOf } from "#shared/utils/unknown-values.ts";
import { cleanTile, type Fields, isNumber, listOf } from "#ui/builder/foreign.ts";
import { APP_VERSION } from "#ui/builder/project/build-info.ts";
import { cleanState } from "#ui/builder/store/state.ts";
import type { Store } from "#ui/builder/store/store.ts";

export const FILE_EXT = ".tappe";
const FORMAT = "tappe-design";

/** A design with copies of the tiles that it uses, so that it looks the same wherever it is opened. */
export interface DesignContent {
  readonly name?: string;
  readonly note?: string;
  readonly state?: SetState;
  readonly tiles?: readonly EngineTile[];
}

interface DesignFile extends DesignContent {
  readonly format: typeof FORMAT;
  readonly version: 1;
  readonly app: string;
  readonly savedAt: string;
  readonly kind: "design" | "feedback";
}

type TileIds = SetState["groupAssignments"];

export const usedTileIds = ({ groupAssignments, laneOverrides }: SetState): string[] => [
  ...new Set([...Object.values(groupAssignments), ...Object.values(laneOverrides)].flatMap((id) => id || [])),
];

export const hasWork = (state: SetState): boolean => usedTileIds(state).length > 0;

/** A copy of the design and its tiles, without the pictures that they were traced from. */
export const designOf = (store: Store): { state: SetState; tiles: EngineTile[] } => ({
  state: structuredClone(store.state),
  tiles: usedTileIds(store.state).flatMap((id) => {
    const tile: (EngineTile & { readonly sourcePreview?: unknown }) | null = store.tile(id);
    if (!tile) return [];
    const { sourcePreview: _, ...rest } = tile;
    return rest;
  }),
});

export const buildFile = (
  store: Store,
  { kind, name, note, withDesign }: Pick<DesignFile, "kind" | "name" | "note"> & { readonly withDesign: boolean },
): DesignFile => ({
  format: FORMAT,
  version: 1,
  app: APP_VERSION,
  savedAt: currentInstant(),
  kind,
  ...(name ? { name } : {}),
  ...(note ? { note } : {}),
  ...(withDesign && designOf(store)),
});

/** Throws unless the text is a design file of this template. */
export function parseFile(text: string): DesignFile {
  const raw: unknown = JSON.parse(text);
  if (!isRecord(raw) || raw.format !== FORMAT) throw new Error("format");
  const asText = (value: unknown) => (isNumber(value) ? String(value) : (textOf(value) ?? ""));
  return {
    format: FORMAT,
    version: 1,
    app: asText(raw.app),
    savedAt: asText(raw.savedAt),
    kind: raw.kind === "feedback" ? "feedback" : "design",
    ...cleanContent(raw),
  };
}

/** Stored records are read like files. Throws for a state of another template. */
export function cleanContent(raw: Fields): DesignContent {
  const state = cleanState(raw.state);
  if (!state && Object.hasOwn(raw, "state")) throw new Error("template");
  return {
    name: textOf(raw.name)?.slice(0, 120),
    note: textOf(raw.note)?.slice(0, 20_000),
    state,
    tiles: listOf(raw.tiles).flatMap((tile) => cleanTile(tile) ?? []),
  };
}

const drawsTheSame = (a: EngineTile, b: EngineTile) =>
  a.widthUnits === b.widthUnits && a.heightUnits === b.heightUnits && a.paths.join("|") === b.paths.join("|");

/** Returns the state with the library's ids for `tiles`. Those that the library lacks are added as uploads. */
export function adoptTiles(store: Store, state: SetState, tiles: readonly EngineTile[] = []): SetState {
  if (tiles.length === 0) return state;
  const added: EngineTile[] = [];
  const libraryIds = new Map<string | null, string>();
  for (const tile of tiles) {
    const same = [...store.lib.tiles, ...added].filter((other) => drawsTheSame(tile, other));
    const match = same.find(({ id }) => id === tile.id) ?? same[0];
    const id = match?.id ?? store.nextUploadId();
    if (!match) added.push({ ...tile, id });
    libraryIds.set(tile.id, id);
  }
  store.addUploads(added);
  const mapped = (ids: TileIds) =>
    Object.fromEntries(Object.entries(ids).map(([key, id]) => [key, libraryIds.get(id) ?? id]));
  return { ...state, groupAssignments: mapped(state.groupAssignments), laneOverrides: mapped(state.laneOverrides) };
}

export const safeFileName = (text: string): string =>
  text
    // oxlint-disable-next-line no-control-regex -- No file system takes them.
    .replace(/[\\/:*?"<>|\u0000-\u001f]+/g, "-")
    .replace(/\s+/g, " ")
    .replace(/^[ .-]+|[ .-]+$/g, "")
    .slice(0, 80);
