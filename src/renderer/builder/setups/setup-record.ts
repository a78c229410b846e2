import { cleanLinkMap } from "#pattern/design/link-groups.ts";
import { cleanLocks } from "#pattern/template/locks.ts";
import { PARAM_BY_KEY, type ParamMap, PARAMS } from "#pattern/template/params.ts";
import { TAPPE_UNITS, type TappeUnit } from "#shared/constants/patterns.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { isRecord, textOf } from "#shared/utils/unknown-values.ts";
import { entriesOf, isNumber, newId } from "#ui/builder/foreign.ts";
import { SIZE_KEYS } from "#ui/builder/setups/compare.ts";
import { withinRanges } from "#ui/builder/store/sizes.ts";

export const MAX_NAME = 80;
export const MAX_TAG = 30;

export type LinkMap = Readonly<Record<string, string>>;

/** The frames of a design under a name: pieces, sizes and style, without any strips. */
export interface Setup {
  readonly id: string;
  readonly name: string;
  readonly savedAt: number;
  readonly unit: TappeUnit;
  readonly params: ParamMap;
  readonly links?: LinkMap;
  readonly frameLocks?: readonly string[];
  readonly pinned?: true;
  /** It cannot be updated, renamed or deleted. */
  readonly locked?: true;
  readonly tag?: string;
  readonly uses?: number;
  readonly lastUsed?: number;
}

export const newSetupId = (): string => `s${newId(4)}`;

export const cleanText = (value: unknown, length: number): string => textOf(value)?.trim().slice(0, length) ?? "";

export const cleanParams = (raw: unknown): ParamMap =>
  withinRanges(Object.fromEntries(entriesOf(raw).filter((entry): entry is [string, number] => isNumber(entry[1]))));

/** Returns `undefined` for a record without a name or without one known parameter. */
export function cleanRec(raw: unknown): Setup | undefined {
  if (!isRecord(raw)) return undefined;
  const [name, tag, params] = [cleanText(raw.name, MAX_NAME), cleanText(raw.tag, MAX_TAG), cleanParams(raw.params)];
  if (!name || Object.keys(params).length === 0) return undefined;
  const { uses, lastUsed } = raw;
  return {
    id: textOf(raw.id) || newSetupId(),
    name,
    savedAt: isNumber(raw.savedAt) ? raw.savedAt : currentTime(),
    unit: TAPPE_UNITS.find((unit) => unit === raw.unit) ?? "mm",
    params,
    ...(isRecord(raw.links) && { links: cleanLinkMap(raw.links) }),
    ...(Array.isArray(raw.frameLocks) && { frameLocks: cleanLocks(raw.frameLocks) }),
    ...(raw.pinned === true && { pinned: true }),
    ...(raw.locked === true && { locked: true }),
    ...(tag !== "" && { tag }),
    ...(isNumber(uses) && uses > 0 && { uses: Math.floor(uses) }),
    ...(isNumber(lastUsed) && lastUsed > 0 && { lastUsed }),
  };
}

export interface ApplyOptions {
  /** Leave the design's size as it is. */
  readonly keep?: boolean;
  /** The id of the one frame to take. */
  readonly only?: string;
}

export const patchFor = (params: ParamMap, { keep, only }: ApplyOptions = {}): ParamMap =>
  Object.fromEntries(
    Object.entries(cleanParams(params)).filter(
      ([key]) => !(keep && SIZE_KEYS.has(key)) && (!only || PARAM_BY_KEY.get(key)?.group === only),
    ),
  );

/** The frames that these parameters touch. */
export const framesIn = (params: ParamMap): string[] => [
  ...new Set(PARAMS.flatMap(({ key, group }) => (key in params && group !== "sheet" && group !== "size" ? group : []))),
];
