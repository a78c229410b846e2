import { getLang } from "#pattern/strings/lookup.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { isRecord } from "#shared/utils/unknown-values.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { type Fields, isNumber, newId } from "#ui/builder/foreign.ts";
import { designOf, hasWork } from "#ui/builder/project/design-file.ts";
import { currentName } from "#ui/builder/project/file-actions.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { exportPng } from "#ui/images/export-png.ts";

/** A record of My designs. Its `state`, `tiles` and `thumb` are checked where they are used. */
export type SavedDesign = Fields & { readonly id: string; readonly name: string; readonly savedAt: number };

/** Resolves to whether the record was stored. */
export const putDesign = async (inst: Inst, record: SavedDesign): Promise<boolean> =>
  (await inst.docs?.put("designs", record)) ?? false;

export const newDesignId = (): string => newId(5);

export async function saveHere(inst: Inst, name: string): Promise<boolean> {
  const design = designOf(inst.store);
  return putDesign(inst, {
    id: newDesignId(),
    name,
    savedAt: currentTime(),
    thumb: await thumbOf(inst.store),
    ...design,
  });
}

/** Keeps a design that is about to be replaced, if anything was drawn on it. */
export const stashCurrent = async (inst: Inst): Promise<boolean> =>
  hasWork(inst.store.state) && (await saveHere(inst, currentName(inst)));

/** Newest first. */
export async function listDesigns(inst: Inst): Promise<SavedDesign[]> {
  const isSaved = (raw: unknown): raw is SavedDesign =>
    isRecord(raw) && typeof raw.id === "string" && typeof raw.name === "string" && isNumber(raw.savedAt);
  return ((await inst.docs?.all("designs")) ?? []).filter(isSaved).sort((a, b) => b.savedAt - a.savedAt);
}

async function thumbOf(store: Store): Promise<string> {
  try {
    const bytes = new Uint8Array(await (await exportPng(store.sheet, { widthPx: 320 })).arrayBuffer());
    return `data:image/png;base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))}`;
  } catch {
    return ""; // The design is worth keeping without its picture.
  }
}

export function fmtDate(ms: number): string {
  const date = new Date(ms);
  if (Number.isNaN(date.getTime())) return "";
  try {
    const locale = getLang() === "fa" ? "fa-IR-u-ca-persian-nu-latn" : "en-GB";
    return date.toLocaleString(locale, { dateStyle: "medium", timeStyle: "short" });
  } catch {
    return date.toISOString().slice(0, 16).replace("T", " ");
  }
}
