import { hasKey, ltr, t } from "#pattern/strings/lookup.ts";
import { lockIdOf, SHEET_LOCK, stripLocked } from "#pattern/template/locks.ts";
import { clampParam, PARAM_BY_KEY, type ParamMap, paramValue } from "#pattern/template/params.ts";
import { sizedParams, wajabOf } from "#pattern/template/sizing.ts";
import { isFixedSheet, putLocks } from "#ui/builder/store/state.ts";
import { ViewingStoreLayer } from "#ui/builder/store/viewing.ts";

/**
 * Parameters and their locks. Every way of writing one goes through `unlockedPatch`. A drag sends its values with
 * `commit` false and the last one with true, which records the whole drag as one undo step.
 */
export class SizesStoreLayer extends ViewingStoreLayer {
  /** A direct gesture has hit this lock. */
  lockedTry: (lockId: string) => void = (id) => this.notify(t("lock.try", { label: this.lockLabel(id) }));

  setParam(key: string, valueMm: number, commit = true): void {
    if (this.readOnly) return;
    if (this.refusesSize(key, commit)) return;
    const { patch, refused } = this.unlockedPatch(withinRanges({ [key]: valueMm }));
    if (Object.hasOwn(patch, key)) this.#write(patch, commit);
    else if (commit && refused[0]) this.lockedTry(refused[0]);
  }

  /** Whether an answer of the garment decides the size, so that it cannot be changed here. */
  refusesSize(key: string, says = true): boolean {
    const whyFixed = this.garment?.whyFixed(key);
    if (whyFixed && says) this.notify(whyFixed);
    return whyFixed !== undefined;
  }

  setParams(values: ParamMap, commit = true): void {
    if (this.readOnly) return;
    const { patch, refused } = this.unlockedPatch(values);
    if (commit) this.kept(refused);
    this.#write(withinRanges(patch), commit);
  }

  setWajab(wajab: number, commit = true): void {
    this.setParams(sizedParams(wajab), commit);
  }

  setSheetSize(sheetWidth: number, sheetHeight: number, commit = true): void {
    this.setParams({ sheetMode: 1, sheetWidth, sheetHeight }, commit);
  }

  /** Takes a preset's values as they are. Returns whether there is an undo step. */
  applyParams(values: ParamMap): boolean {
    if (this.readOnly) return false;
    const { patch, refused } = this.unlockedPatch(values);
    this.kept(refused);
    return this.edit((state) => (state.params = { ...state.params, ...patch }));
  }

  applyStyle(values: ParamMap): boolean {
    return this.applyParams(values);
  }

  matchesPreset(values: ParamMap): boolean {
    return Object.entries(values).every(([key, value]) => paramValue(this.state.params, key) === value);
  }

  unlockedPatch(values: ParamMap): ReturnType<typeof stripLocked> {
    const sizes = Object.entries(values);
    const wajab = wajabOf({ ...this.state.params, ...values });
    const isAnswered = ([key]: readonly [string, number]) => this.garment?.isAnswered(key, wajab) ?? false;
    const own = Object.fromEntries(sizes.filter((size) => !isAnswered(size)));
    const { patch, refused } = stripLocked(own, this.state.locked, this.state.params);
    return { patch: { ...patch, ...Object.fromEntries(sizes.filter(isAnswered)) }, refused };
  }

  /**
   * Reports which locks blocked values. Deferred until after the caller's own notice, which would otherwise replace it.
   */
  kept(lockIds: readonly string[]): void {
    if (lockIds.length === 0) return;
    const names = lockIds.map((id) => this.lockLabel(id)).join(", ");
    queueMicrotask(() => this.notify(t("lock.kept", { n: lockIds.length, names })));
  }

  get lockedIds(): readonly string[] {
    return this.state.locked ?? [];
  }

  isLocked(id: string): boolean {
    return this.lockedIds.includes(lockIdOf(id));
  }

  lockLabel(id: string): string {
    if (id === SHEET_LOCK) return t("lock.sheetName");
    return hasKey(`set.frame.${id}`) ? t(`set.frame.${id}`) : (this.frame(id)?.label ?? id);
  }

  /** What the keyboard shortcut locks. */
  get activeLockId(): string {
    return this.selectedFrameId ?? this.frameOf(this.item(this.selectedLaneId))?.id ?? SHEET_LOCK;
  }

  /** What fixes a sheet at its current size, in whole millimetres. `undefined` for one that is fixed already. */
  get sheetPin(): ParamMap | undefined {
    if (isFixedSheet(this.state.params)) return undefined;
    const { width, height } = this.built.sheet;
    return withinRanges({ sheetMode: 1, sheetWidth: Math.round(width), sheetHeight: Math.round(height) });
  }

  /** A sheet that follows its pieces has no size to lock, so locking first fixes it. */
  setLock(id: string, on: boolean): void {
    if (this.readOnly || this.isLocked(id) === on) return;
    const lockId = lockIdOf(id);
    const pin = on && lockId === SHEET_LOCK ? this.sheetPin : undefined;
    const changed = this.edit((state) => {
      state.params = { ...state.params, ...pin };
      putLocks(state, on ? [...this.lockedIds, lockId] : this.lockedIds.filter((other) => other !== lockId));
    });
    if (pin) this.notify(t("lock.sheetPinned", { wh: ltr(`${pin.sheetWidth} × ${pin.sheetHeight}`), u: "mm" }));
    else if (changed) this.notify(t(on ? "lock.on" : "lock.off", { label: this.lockLabel(lockId) }));
  }

  toggleLock(id: string): void {
    this.setLock(id, !this.isLocked(id));
  }

  unlockAll(): void {
    if (this.edit((state) => putLocks(state, []))) this.notify(t("lock.unlockAllToast"));
  }

  #write(patch: ParamMap, commit: boolean): void {
    if (!commit && this.matchesPreset(patch)) return;
    const before = this.dragBase ?? this.snapshot();
    this.dragBase = commit ? null : before;
    this.state.params = { ...this.state.params, ...patch };
    if (commit) this.settle();
    if (commit && this.snapshot() !== before) this.record(before);
    this.publish();
  }
}

/** Leaves out unknown keys and values that are not finite. */
export const withinRanges = (values: ParamMap): ParamMap =>
  Object.fromEntries(
    Object.entries(values).flatMap(([key, value]) => {
      const param = PARAM_BY_KEY.get(key);
      return param && Number.isFinite(value) ? [[key, clampParam(param, value)]] : [];
    }),
  );
