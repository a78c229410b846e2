import { classOf } from "#pattern/design/sheet-items.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { TileLibrary } from "#pattern/render/tile.ts";
import { t } from "#pattern/strings/lookup.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { lsSet } from "#ui/builder/env/persistence.ts";
import { DesignStoreLayer } from "#ui/builder/store/design.ts";
import { loadPrefs, type Prefs, PREFS_KEY } from "#ui/builder/store/prefs.ts";

/** No frame owns the strips beside the pocket. They are hidden with it. */
const FLANK_PARTS = ["flank-L", "flank-R"];

/** What is selected, picked and hidden. None of it is in the design, so none of it is reported or undone. */
export class ViewingStoreLayer extends DesignStoreLayer {
  /** A lane, stamp or fill. */
  selectedLaneId: string | null = null;
  selectedFrameId: string | null = null;
  /** The items picked to be linked. */
  multi: readonly string[] = [];
  /** Plain clicks add to `multi`. */
  pickMode = false;
  showLinks = false;
  hiddenFrames: readonly string[] = [];
  readonly prefs: Prefs = loadPrefs(this.local);

  readonly #viewBuilt = rememberLast(withoutFrames);
  // Keyed by the build alone, because every change of the design creates a new build.
  readonly #sheet = rememberLast((built: BuiltGeometry, lib: TileLibrary, includeOutlines: boolean) =>
    renderSheet(built, { ...this.state, includeOutlines }, lib),
  );

  /** An id that the design no longer has selects nothing: a panel in use may still list it. So does `selectFrame`. */
  selectLane(id: string | null): void {
    this.dropMulti();
    this.selectedLaneId = this.item(id)?.id ?? null;
    if (this.selectedLaneId) this.selectedFrameId = null;
    this.emit();
  }

  selectFrame(id: string | null): void {
    this.dropMulti();
    this.selectedFrameId = this.frame(id)?.id ?? null;
    if (this.selectedFrameId) this.selectedLaneId = null;
    this.emit();
  }

  clearSelection(): void {
    this.deselect();
    this.emit();
  }

  /** From an item to its piece, from anything else to the whole set. */
  selectUp(): void {
    const frame = this.multi.length === 0 ? this.frameOf(this.item(this.selectedLaneId)) : null;
    if (frame) this.selectFrame(frame.id);
    else this.clearSelection();
  }

  /** From a piece to its first item. Returns whether the selection moved. */
  selectDown(): boolean {
    const [first] = this.selectedFrameId && !this.selectedLaneId ? this.frameItems(this.selectedFrameId) : [];
    if (first) this.selectLane(first.id);
    return first !== undefined;
  }

  isPicked(id: string): boolean {
    return this.multi.includes(id);
  }

  get picking(): boolean {
    return this.pickMode || this.multi.length > 0;
  }

  /** Adds an item to the pick, which starts from the selected item, or takes it out. Returns false when refused. */
  toggleMulti(id: string, keepFrame = false): boolean {
    const item = this.item(id);
    if (!item || this.readOnly) return false;
    const selected = this.item(this.selectedLaneId);
    const base = this.multi.length === 0 && selected ? [selected.id] : this.multi;
    if (base.includes(id)) {
      this.multi = base.filter((other) => other !== id);
    } else if (classOf((this.item(base[0]) ?? item).kind) === classOf(item.kind)) {
      this.multi = [...base, id];
      if (!keepFrame) this.selectedFrameId = null;
    } else {
      this.notify(t("link.mixed"));
      return false;
    }
    this.selectedLaneId = this.multi.at(-1) ?? null;
    this.emit();
    return true;
  }

  startPick(id: string): void {
    if (this.readOnly || !this.item(id)) return;
    this.pickMode = true;
    this.multi = [id];
    this.selectedLaneId = id;
    this.selectedFrameId = null;
    this.emit();
  }

  /** The picks stay picked. */
  endPick(): void {
    if (!this.pickMode) return;
    this.pickMode = false;
    this.emit();
  }

  /** Does not emit. */
  dropMulti(): void {
    if (this.multi.length > 0) this.multi = [];
    this.pickMode = false;
  }

  setShowLinks(showLinks: boolean): void {
    this.showLinks = showLinks;
    this.emit();
  }

  setViewOutlines(viewOutlines: boolean): void {
    this.prefs.viewOutlines = viewOutlines;
    this.savePrefs();
    this.emit();
  }

  savePrefs(): void {
    if (!this.readOnly) lsSet(this.local, PREFS_KEY, this.prefs);
  }

  isHidden(frameId: string): boolean {
    return this.hiddenFrames.includes(frameId);
  }

  toggleHidden(frameId: string): void {
    const hides = !this.isHidden(frameId);
    this.hiddenFrames = hides ? [...this.hiddenFrames, frameId] : this.hiddenFrames.filter((id) => id !== frameId);
    const selectedPart = this.item(this.selectedLaneId)?.partId ?? "";
    const holdsSelection = frameId === this.selectedFrameId || partsOfFrames(this.built, [frameId]).has(selectedPart);
    if (hides && holdsSelection) this.deselect();
    this.emit();
  }

  get hiddenParts(): ReadonlySet<string> {
    return partsOfFrames(this.built, this.hiddenFrames);
  }

  /** The build without the hidden pieces. The others stay where they are. */
  get viewBuilt(): BuiltGeometry {
    return this.#viewBuilt(this.built, this.hiddenFrames);
  }

  /** What the canvas paints. The same object as long as only the selection changes. */
  get sheet(): RenderedSheet {
    return this.#sheet(this.viewBuilt, this.lib, this.prefs.viewOutlines);
  }

  protected deselect(): void {
    this.dropMulti();
    this.selectedLaneId = null;
    this.selectedFrameId = null;
  }

  protected override rebuild(): void {
    super.rebuild();
    if (!this.item(this.selectedLaneId)) this.selectedLaneId = null;
    if (!this.frame(this.selectedFrameId)) this.selectedFrameId = null;
    this.multi = this.multi.filter((id) => this.item(id));
    if (this.multi.length === 0) this.pickMode = false;
  }
}

const partsOfFrames = ({ frames }: BuiltGeometry, frameIds: readonly string[]): Set<string> =>
  new Set(
    frames
      .filter(({ id }) => frameIds.includes(id))
      .flatMap(({ id, partIds }) => (id === "pendul" ? [...partIds, ...FLANK_PARTS] : partIds)),
  );

function withoutFrames(built: BuiltGeometry, frameIds: readonly string[]): BuiltGeometry {
  const hidden = partsOfFrames(built, frameIds);
  if (hidden.size === 0) return built;
  const isShown = ({ partId }: { readonly partId: string }) => !hidden.has(partId);
  return {
    ...built,
    parts: built.parts.filter(({ id }) => !hidden.has(id)),
    lanes: built.lanes.filter(isShown),
    stamps: built.stamps.filter(isShown),
    fills: built.fills.filter(isShown),
    solids: built.solids.filter(isShown),
    frames: built.frames.filter(({ id }) => !frameIds.includes(id)),
  };
}
