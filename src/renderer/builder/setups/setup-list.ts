/*
 * Keeps the saved setups, the preferences and the applied mark in memory, and copies them to
 * storage. Preferences and mark are read on construction, while the setups arrive with
 * `loadSetups()`, which merges the document store with its local mirror. Changes to the list go
 * through `#write`, which replaces the array, stores it and tells the listeners. Records are
 * treated as immutable, so others can compare lists and setups by identity.
 */
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentInstant, currentTime } from "#shared/utils/current-time.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { isRecord, parseJson, textOf } from "#shared/utils/unknown-values.ts";
import { type DocStore, type LocalStore, lsGet, lsSet, type Persistence } from "#ui/builder/env/persistence.ts";
import { isNumber, listOf } from "#ui/builder/foreign.ts";
import { logWarning } from "#ui/builder/log.ts";
import { cleanRec, cleanText, MAX_NAME, MAX_TAG, newSetupId, type Setup } from "#ui/builder/setups/setup-record.ts";

const DOCS_KEY = "setups.v1";
const MIRROR_KEY = "tappe.setups.mirror.v1";
const APPLIED_KEY = "tappe.setup.applied.v1";
const PREFS_KEY = "tappe.setups.prefs.v1";
const SETUPS_FORMAT = "tappe-setups";
/**
 * Limits `add` and the import. Loading and restoring do not check it.
 */
const MAX_SETUPS = 200;

/** The setup that the design was last given, and whether it kept its own size then. */
export type Applied = { readonly id: string; readonly keep: boolean } | null;

interface SetupPrefs {
  readonly sizeMode: "own" | "keep";
  readonly defaultId: string | null;
  readonly lastBackup: number;
  /** Changes since the last backup. */
  readonly since: number;
}

type SetupPatch = {
  readonly name?: string;
  readonly tag?: string;
  readonly pinned?: boolean;
  readonly locked?: boolean;
};

/** The saved setups of one builder. A change takes effect at once, and is then written to both stores. */
export class SetupList {
  /**
   * Replaced as a whole and never changed in place, since `all` hands out this very array.
   */
  #list: readonly Setup[] = [];
  #prefs: SetupPrefs;
  #applied: Applied;
  #docs: DocStore | undefined;
  /**
   * Kept after loading has finished, so that further calls to `loadSetups` do not read and merge
   * again.
   */
  #loading: Promise<void> | undefined;
  readonly #local: LocalStore | undefined;
  readonly #listeners = new Set<() => void>();

  constructor({ local, docs }: Persistence) {
    this.#local = local;
    this.#docs = docs;
    this.#prefs = cleanPrefs(lsGet(local, PREFS_KEY));
    this.#applied = cleanApplied(lsGet(local, APPLIED_KEY));
  }

  /** In stored order. */
  get all(): readonly Setup[] {
    return this.#list;
  }

  get prefs(): SetupPrefs {
    return this.#prefs;
  }

  get applied(): Applied {
    return this.#applied;
  }

  /** Returns the unsubscribe function. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  setPrefs(prefs: Partial<SetupPrefs>): void {
    this.#storePrefs(prefs);
    this.#emit();
  }

  setApplied(applied: Applied): void {
    this.#applied = applied;
    lsSet(this.#local, APPLIED_KEY, applied);
    this.#emit();
  }

  loadSetups(): Promise<void> {
    return (this.#loading ??= this.#load());
  }

  /**
   * Accepts null and undefined, which match no setup, so callers can pass an optional id.
   */
  getSetup(id: string | null | undefined): Setup | undefined {
    return this.#list.find((setup) => setup.id === id);
  }

  isDefault(id: string): boolean {
    return this.#prefs.defaultId === id;
  }

  /** In display order. */
  ordered(): Setup[] {
    // Ranks in falling weight: default, pinned, number of uses, last use, saving time. A default
    // setup with ranks [1, 0, 0, …] comes before a pinned one with [0, 1, 9, …], because the first
    // difference decides.
    const ranks = ({ id, pinned, uses = 0, lastUsed = 0, savedAt }: Setup) =>
      [this.isDefault(id), pinned ?? false, uses, lastUsed, savedAt].map(Number);
    return this.#list.toSorted((a, b) => {
      // Subtracting a's ranks from b's puts the higher rank first. `find(Boolean)` skips the
      // zeros, and full equality gives 0, which keeps the stored order.
      const ofA = ranks(a);
      return (
        ranks(b)
          .map((rank, index) => rank - ofA[index]!)
          .find(Boolean) ?? 0
      );
    });
  }

  tagsOf(): string[] {
    return [...new Set(this.#list.flatMap(({ tag }) => tag ?? []))].sort((a, b) => a.localeCompare(b));
  }

  /**
   * An empty `wantedTag` admits every setup. The tag must match exactly, while the query is looked
   * for in name and tag together.
   */
  findSetups(query: string, wantedTag: string): Setup[] {
    const text = foldLettersForMatching(query);
    return this.ordered().filter(
      ({ name, tag = "" }) => (!wantedTag || tag === wantedTag) && someContain([`${name} ${tag}`], text),
    );
  }

  uniqueName(base: string): string {
    const names = new Set(this.#list.map(({ name }) => name));
    let name = base;
    // With "Blue" and "Blue 2" in the list, "Blue" becomes "Blue 3".
    for (let number = 2; names.has(name); number++) name = `${base} ${number}`;
    return name;
  }

  /** Puts a new setup first. Resolves to `null` when the list is full; `ok` says whether a store took it. */
  async add(fields: Omit<Setup, "id" | "savedAt">): Promise<{ rec: Setup; ok: boolean } | null> {
    // Checked before anything is changed, so a full list is left as it was.
    if (this.#list.length >= MAX_SETUPS) return null;
    const { name, ...rest } = fields;
    const cleanName = cleanText(name, MAX_NAME) || this.uniqueName("Setup");
    const rec = { id: newSetupId(), name: cleanName, savedAt: currentTime(), ...rest };
    return { rec, ok: await this.#write([rec, ...this.#list], { counted: true }) };
  }

  /** Resolves to whether the setup exists and a store took the change. */
  async change(id: string, fields: Partial<Setup>, { counted = false } = {}): Promise<boolean> {
    if (!this.getSetup(id)) return false;
    // The merged record is cleaned again, and one that `cleanRec` rejects leaves the old setup
    // standing. Other setups keep their identity.
    const list = this.#list.map((setup) => (setup.id === id ? (cleanRec({ ...setup, ...fields }) ?? setup) : setup));
    return this.#write(list, { counted });
  }

  async patchSetup(id: string, patch: SetupPatch): Promise<boolean> {
    // An unusable name or a locked setup refuses the whole patch, including any other fields in
    // it.
    if ("name" in patch && (!cleanText(patch.name, MAX_NAME) || this.getSetup(id)?.locked)) return false;
    // Only keys present in the patch are passed on. Switching off `pinned` or `locked` gives an
    // explicit undefined, which overwrites the old value when `change` merges; a missing key would
    // leave it.
    return this.change(id, {
      ...("name" in patch && { name: patch.name }),
      ...("tag" in patch && { tag: cleanText(patch.tag, MAX_TAG) }),
      ...("pinned" in patch && { pinned: patch.pinned || undefined }),
      ...("locked" in patch && { locked: patch.locked || undefined }),
    });
  }

  async duplicateSetup(id: string, suffix: string): Promise<Setup | null> {
    const setup = this.getSetup(id);
    if (!setup) return null;
    // Pin, lock and use counts are left behind, so a copy of a locked setup can be edited.
    const { name, unit, params, links, tag } = setup;
    return (await this.add({ name: this.uniqueName(`${name} (${suffix})`), unit, params, links, tag }))?.rec ?? null;
  }

  async deleteSetup(id: string): Promise<{ rec: Setup; index: number } | "locked" | null> {
    const rec = this.getSetup(id);
    if (!rec) return null;
    if (rec.locked) return "locked";
    const index = this.#list.indexOf(rec);
    // The mark and the default must not point to a missing setup, so both are cleared before it
    // leaves the list.
    if (this.#applied?.id === id) this.setApplied(null);
    if (this.isDefault(id)) this.#storePrefs({ defaultId: null });
    await this.#write(this.#list.toSpliced(index, 1), { counted: true });
    return { rec, index };
  }

  async restoreSetup(rec: Setup, index: number): Promise<void> {
    // Does nothing if the id is back already, so a repeated undo adds no duplicate. If the list
    // has become shorter than `index`, `toSpliced` puts the setup at the end.
    if (!this.getSetup(rec.id)) await this.#write(this.#list.toSpliced(index, 0, rec));
  }

  /** Without `ids`, the whole list. */
  exportSetupsJson(ids?: readonly string[]): { n: number; text: string } {
    // Keeps the stored order whatever the order of `ids`, and passes over unknown ones.
    const setups = this.#list.filter(({ id }) => !ids || ids.includes(id));
    const file = { format: SETUPS_FORMAT, version: 2, savedAt: currentInstant(), setups };
    return { n: setups.length, text: JSON.stringify(file, null, 1) };
  }

  /** Call it once the whole list has really been handed over. */
  recordBackup(): void {
    this.setPrefs({ lastBackup: currentTime(), since: 0 });
  }

  /** Resolves to the number of setups added, or -1 for a file of another kind. */
  async importSetupsJson(text: string): Promise<number> {
    const file = parseJson(text);
    if (!isRecord(file) || file.format !== SETUPS_FORMAT || !Array.isArray(file.setups)) return -1;
    // Setups with the same name and params count as one, even if their links or tags differ.
    const signature = ({ name, params }: Setup) => JSON.stringify([name, params]);
    const known = new Set(this.#list.map(signature));
    const taken: Setup[] = [];
    for (const rec of file.setups.flatMap((raw) => cleanRec(raw) ?? [])) {
      // With 198 setups in the list and 5 new ones in the file, the first two are taken and the
      // result is 2. Entries repeated within the file are skipped too, as `known` grows along the
      // way.
      if (known.has(signature(rec)) || this.#list.length + taken.length >= MAX_SETUPS) continue;
      known.add(signature(rec));
      let id = newSetupId();
      // Ids from the file are not kept. This draws again if an id repeats within the batch.
      while (taken.some((other) => other.id === id)) id = newSetupId();
      taken.push({ ...rec, id });
    }
    if (taken.length > 0) await this.#write([...taken, ...this.#list], { counted: true });
    return taken.length;
  }

  backupInfo(): { n: number; last: number; stale: boolean } {
    const { lastBackup: last, since } = this.#prefs;
    const n = this.#list.length;
    // With changes pending, a backup 8 days old is stale and one 6 days old is not. Without any
    // backup `last` is 0, so the first counted change makes it stale.
    return { n, last, stale: n > 0 && since > 0 && currentTime() - last > 7 * DAY_MS };
  }

  async #load(): Promise<void> {
    // Read before the `await`, during which a change could overwrite it.
    const mirror = lsGet(this.#local, MIRROR_KEY);
    // A failed read is logged and leaves `stored` undefined, so the list comes from the mirror and
    // later writes go only there.
    const stored = await this.#docs?.get("kv", DOCS_KEY).catch((error: unknown) => {
      logWarning("setups", error);
      this.#docs = undefined; // What could not be read must not be overwritten.
    });
    // Starts from the present list, so setups added during the read survive. Replacing a Map entry
    // keeps its position, and so the order.
    const byId = new Map(this.#list.map((setup) => [setup.id, setup]));
    for (const rec of [...listOf(stored), ...listOf(mirror)].flatMap((raw) => cleanRec(raw) ?? [])) {
      // They differ when one of the stores refused a later write.
      if (rec.savedAt > (byId.get(rec.id)?.savedAt ?? -Infinity)) byId.set(rec.id, rec);
    }
    // Marks that point to no loaded setup are dropped in memory only; storage keeps them until the
    // next write of each.
    if (!byId.has(this.#applied?.id ?? "")) this.#applied = null;
    if (!byId.has(this.#prefs.defaultId ?? "")) this.#prefs = { ...this.#prefs, defaultId: null };
    // Writes the merged list back, so that both stores agree again. It is not counted, as the user
    // changed nothing.
    if (byId.size > 0) void this.#write([...byId.values()]);
    else this.#emit();
  }

  async #write(list: readonly Setup[], { counted = false } = {}): Promise<boolean> {
    // Everything up to the `await` runs synchronously: readers see the new list at once, and
    // listeners are called without waiting for the document store.
    this.#list = list;
    if (counted) this.#storePrefs({ since: this.#prefs.since + 1 });
    const copy = structuredClone(list);
    const mirrored = lsSet(this.#local, MIRROR_KEY, copy);
    const stored = this.#docs?.put("kv", copy, DOCS_KEY);
    this.#emit();
    // True if either store took the list. Without a document store the mirror alone decides.
    return (await stored) || mirrored;
  }

  /**
   * Does not call the listeners, so that a method can change preferences and list together and
   * emit once at the end.
   */
  #storePrefs(prefs: Partial<SetupPrefs>): void {
    this.#prefs = { ...this.#prefs, ...prefs };
    lsSet(this.#local, PREFS_KEY, this.#prefs);
  }

  #emit(): void {
    // Goes through a copy, so that listeners added or removed during the round do not change who
    // is called in it.
    for (const listener of Array.from(this.#listeners)) listener();
  }
}

function cleanPrefs(raw: unknown): SetupPrefs {
  // Anything but a record yields the defaults, and each field is checked by itself, so one bad
  // value does not cost the others.
  const { sizeMode, defaultId, lastBackup, since } = isRecord(raw) ? raw : {};
  return {
    sizeMode: sizeMode === "keep" ? "keep" : "own",
    defaultId: textOf(defaultId) ?? null,
    lastBackup: isNumber(lastBackup) ? lastBackup : 0,
    since: isNumber(since) ? since : 0,
  };
}

function cleanApplied(raw: unknown): Applied {
  // A bare string is accepted as the id of a setup applied with its own size.
  if (typeof raw === "string") return { id: raw, keep: false };
  return isRecord(raw) && typeof raw.id === "string" ? { id: raw.id, keep: raw.keep === true } : null;
}
