import { frameOfPart } from "#pattern/design/hit-tests.ts";
import { itemsOf, type SheetItem } from "#pattern/design/sheet-items.ts";
import { buildStored } from "#pattern/design/stored-template.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import { type EngineTile, type TileLibrary, tilesById } from "#pattern/render/tile.ts";
import { localizeBuilt } from "#pattern/strings/template-texts.ts";
import type { BuiltGeometry, Fill, Frame } from "#pattern/template/built-geometry.ts";
import { balochiSet } from "#pattern/template/templates.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { type LocalStore, lsGet, lsSet } from "#ui/builder/env/persistence.ts";
import { cleanTile, listOf } from "#ui/builder/foreign.ts";
import { logWarning } from "#ui/builder/log.ts";
import {
  completeState,
  defaultParams,
  type DesignState,
  type ExportOptions,
  loadState,
  STATE_KEY,
} from "#ui/builder/store/state.ts";

export const UPLOADS_KEY = "tappe.uploads.v1";

const MAX_UNDO_STEPS = 200;

interface Snapshot {
  /** The state's JSON. */
  readonly text: string;
  readonly step: number;
}

/** The host's rules where a shared design is edited on one garment, part of which comes from the customer's answers. */
export interface GarmentRules {
  /** Decides what becomes of a finished edit, before it is recorded as the undo step `step`. It may change `state`. */
  readonly settle: (state: DesignState, step: number) => void;
  /** Returns why a size cannot be changed, if it cannot. */
  readonly whyFixed: (paramKey: string) => string | undefined;
  /** Whether an answer gives the size its value in a set of size `wajab`. The design's locks do not hold such a size. */
  readonly isAnswered: (paramKey: string, wajab: number) => boolean;
  /** Whether an answer fills the link group. */
  readonly isAsked: (groupId: string) => boolean;
}

export interface StoreOptions {
  readonly local?: LocalStore;
  readonly state?: Partial<SetState>;
  readonly readOnly?: boolean;
  readonly garment?: GarmentRules | undefined;
  /** Called with the store's mutable state, including on every step of a drag. Copy it to keep it. */
  readonly onChange?: (state: SetState) => void;
}

/** The store's first layer: the design, what is built from it, the tiles, and the undo history. */
export class DesignStoreLayer {
  readonly readOnly: boolean;
  readonly local: LocalStore | undefined;
  readonly garment: GarmentRules | undefined;
  /** Change it only inside `edit`. */
  state: DesignState;
  /** With the template's English labels, for exports. */
  builtEn!: BuiltGeometry;
  built!: BuiltGeometry;
  items!: readonly SheetItem[];
  /** Both lists are replaced, never changed in place. Call `emit` after setting the host's. */
  baseTiles: readonly EngineTile[] = [];
  uploads: readonly EngineTile[];
  version = 0;
  notify: (message: string) => void = () => {};

  /** Every undo step has its own number. Undo and redo return to the number that the design had then. */
  step = 0;
  protected past: Snapshot[] = [];
  protected future: Snapshot[] = [];
  #lastStep = 0;
  /** The state's JSON from before a running drag. */
  protected dragBase: string | null = null;

  readonly #onChange: StoreOptions["onChange"];
  readonly #listeners = new Set<() => void>();
  readonly #library = rememberLast((base: readonly EngineTile[], uploads: readonly EngineTile[]) => ({
    tiles: [...base, ...uploads],
  }));

  constructor({ local, state, readOnly = false, garment, onChange }: StoreOptions = {}) {
    this.local = local;
    this.garment = garment;
    this.readOnly = readOnly;
    this.#onChange = onChange;
    this.state = state ? completeState(state, defaultParams()) : loadState(local);
    this.uploads = listOf(lsGet(local, UPLOADS_KEY)).flatMap((raw) => {
      const tile = cleanTile(raw);
      // An upload has more fields than a tile.
      return tile ? Object.assign({}, raw, tile) : [];
    });
    this.#build();
  }

  /** Returns the unsubscribe function. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  emit(): void {
    this.version++;
    for (const listener of Array.from(this.#listeners)) listener();
  }

  /** The same object until one of the lists is replaced. */
  get lib(): TileLibrary {
    return this.#library(this.baseTiles, this.uploads);
  }

  tile(id: string | null | undefined): EngineTile | null {
    return (id && tilesById(this.lib).get(id)) || null;
  }

  get frames(): readonly Frame[] {
    return this.built.frames;
  }

  get framesEn(): readonly Frame[] {
    return this.builtEn.frames;
  }

  frame(id: string | null | undefined): Frame | null {
    return this.frames.find((frame) => frame.id === id) ?? null;
  }

  item(id: string | null | undefined): SheetItem | null {
    return this.items.find((item) => item.id === id) ?? null;
  }

  /** The strips beside the pocket belong to no frame. */
  frameOf(item: Pick<SheetItem, "partId"> | null | undefined): Frame | null {
    return (item && frameOfPart(this.frames, item.partId)) ?? null;
  }

  frameItems(frameId: string): SheetItem[] {
    const partIds = this.frame(frameId)?.partIds ?? [];
    return this.items.filter(({ partId }) => partIds.includes(partId));
  }

  fillOf(id: string): Fill | null {
    return this.built.fills.find((fill) => fill.id === id) ?? null;
  }

  /** Returns the id of the tile that the item shows. */
  effective(item: Pick<SheetItem, "id" | "linkGroup">): string | null {
    return resolveTileId(this.state, item);
  }

  get emptyItems(): SheetItem[] {
    return this.items.filter((item) => !this.effective(item));
  }

  usage(tileId: string): number {
    return this.items.filter((item) => this.effective(item) === tileId).length;
  }

  /** Changes when a tile that the design uses arrives in the library or leaves it. */
  get assignedSig(): string {
    const { groupAssignments, laneOverrides } = this.state;
    return [...Object.values(groupAssignments), ...Object.values(laneOverrides)]
      .filter((id) => this.tile(id))
      .join(",");
  }

  exportSheet(includeOutlines = this.state.includeOutlines): RenderedSheet {
    return renderSheet(this.builtEn, { ...this.state, includeOutlines }, this.lib);
  }

  get canUndo(): boolean {
    return this.past.length > 0;
  }

  /** Between the first value of a drag and its commit. */
  get isDragging(): boolean {
    return this.dragBase !== null;
  }

  get canRedo(): boolean {
    return this.future.length > 0;
  }

  /**
   * Runs a change of the state as one undo step. Returns whether anything changed, and so whether there is a step. With
   * `isHostEdit` there always is one: the host has changed something that the state does not show, and undoes it by the step.
   */
  edit(change: (state: DesignState) => void, { isHostEdit = false } = {}): boolean {
    if (this.readOnly) return false;
    const before = this.snapshot();
    change(this.state);
    this.settle();
    if (!isHostEdit && this.snapshot() === before) return false;
    this.record(before);
    this.dragBase = null;
    this.publish();
    return true;
  }

  undo(): void {
    this.#moveInHistory(this.past, this.future);
  }

  redo(): void {
    this.#moveInHistory(this.future, this.past);
  }

  /* The next three do not create undo steps, and also work in read-only mode. */

  setUnit(unit: TappeUnit): void {
    this.state.unit = unit;
    this.#persist();
    this.emit();
  }

  setOptions(options: Partial<ExportOptions>): void {
    this.state.exportOptions = { ...this.state.exportOptions, ...options };
    this.#persist();
  }

  setIncludeOutlines(includeOutlines: boolean): void {
    this.state.includeOutlines = includeOutlines;
    this.#persist();
  }

  /** Call it when the language has changed. */
  relabel(): void {
    this.rebuild();
    this.emit();
  }

  protected snapshot(): string {
    return JSON.stringify(this.state);
  }

  protected settle(): void {
    this.garment?.settle(this.state, this.#lastStep + 1);
  }

  protected record(before: string): void {
    this.past = [...this.past, { text: before, step: this.step }].slice(-MAX_UNDO_STEPS);
    this.future = [];
    this.step = ++this.#lastStep;
  }

  /** Runs after every change of the design. The host is notified after the rebuild, so that it can read the store. */
  protected publish(): void {
    this.rebuild();
    this.#persist();
    this.emit();
  }

  protected rebuild(): void {
    this.#build();
  }

  #build(): void {
    // A host's or a file's sizes may lie out of range, where the build would take minutes.
    this.builtEn = buildStored(balochiSet, this.state.params);
    this.built = localizeBuilt(this.builtEn);
    this.items = itemsOf(this.built);
  }

  #moveInHistory(from: Snapshot[], to: Snapshot[]): void {
    const target = this.readOnly ? undefined : from.pop();
    if (!target) return;
    to.push({ text: this.snapshot(), step: this.step });
    this.dragBase = null;
    // Choosing a unit is no step, and a step must not take it back: the next size would be typed in the wrong one.
    this.state = { ...(JSON.parse(target.text) as DesignState), unit: this.state.unit };
    this.step = target.step;
    this.garment?.settle(this.state, target.step);
    this.publish();
  }

  #persist(): void {
    if (this.readOnly) return;
    lsSet(this.local, STATE_KEY, this.state);
    try {
      this.#onChange?.(this.state);
    } catch (error) {
      logWarning("onChange", error);
    }
  }
}
