/*
 * Keeps the latest design in one stored record and brings it back at the next start. Store changes
 * start a timer, and when it runs out the design is written together with its tiles if it differs
 * from what was last handed over. Hiding or leaving the page writes a waiting change early.
 * Restoring reads the record, adds missing tiles to the library and loads the result.
 */
import { t } from "#pattern/strings/lookup.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { isRecord } from "#shared/utils/unknown-values.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { logWarning } from "#ui/builder/log.ts";
import {
  adoptTiles,
  cleanContent,
  type DesignContent,
  designOf,
  hasWork,
  usedTileIds,
} from "#ui/builder/project/design-file.ts";

const KEY = "autosave";
const DELAY_MS = 700;

export function startAutosave(inst: Inst): void {
  const { store, docs, session } = inst;
  if (!docs) return;
  const signature = () => `${JSON.stringify(store.state)}|${session.name}`;
  let saved = signature();
  let timer: number | undefined;
  let hasWarned = false;

  const save = async () => {
    inst.clearTimeout(timer);
    timer = undefined;
    if (signature() === saved) return;
    // Set before the wait, so that a change made during the write counts as new and is written by
    // the next save.
    saved = signature();
    const stored = await docs.put("kv", { v: 1, name: session.name, savedAt: currentTime(), ...designOf(store) }, KEY);
    if (stored || hasWarned || !hasWork(store.state)) return;
    hasWarned = true;
    inst.pToast(t("proj.autosave.off"), { ms: 9000 });
  };
  const flush = () => timer !== undefined && void save();

  // The first change starts the timer and later ones join it: changes at 0, 300 and 600 ms become
  // one write at 700 ms.
  inst.onDispose(store.subscribe(() => (timer ??= inst.setTimeout(() => void save(), DELAY_MS))));
  inst.on(window, "pagehide", flush);
  inst.on(document, "visibilitychange", () => document.visibilityState === "hidden" && flush());
}

export async function restoreLast(inst: Inst, startFresh: () => void): Promise<void> {
  if (!inst.docs) return;
  const { store } = inst;
  const record = await readRecord(inst);
  // Work that is already in the store wins over the stored state. The record then serves to supply
  // tiles that the store lacks.
  const state = hasWork(store.state) ? store.state : record.state;
  if (inst.disposed || !state || !hasWork(state)) return;
  const needsTiles = state === record.state || usedTileIds(state).some((id) => !store.tile(id));
  const restored = needsTiles ? adoptTiles(store, state, record.tiles) : state;
  // When the store's own state needed no tiles, it is still the same object and is not loaded
  // again.
  if (restored !== store.state) store.loadDesign(restored, false);
  if (record.name) inst.session.name = record.name;
  inst.raf(() => inst.fit());
  inst.pToast(t("proj.restored"), { ms: 12_000, action: { label: t("proj.fresh"), run: startFresh } });
}

async function readRecord({ docs }: Inst): Promise<DesignContent> {
  try {
    const record = await docs?.get("kv", KEY);
    return isRecord(record) ? cleanContent(record) : {};
  } catch (error) {
    logWarning("restore", error);
    return {};
  }
}
