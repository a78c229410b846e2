/*
 * Loads the uploads, the project menu with its autosave, and the frames by dynamic import, so that
 * a builder without them does not fetch their code. The constructor decides at once what the
 * strips panel may offer and gives it callbacks that look up `#library` when they are called.
 * `start` later creates that library, and then sets up the project. Both stages check
 * `inst.disposed` after loading their modules.
 */
import { t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import type { StripsContext } from "#ui/builder/library/strips-panel.ts";
import { logError } from "#ui/builder/log.ts";
import type { FramesUi } from "#ui/builder/setups/starters.ts";
import type { Refs } from "#ui/builder/shell/shell.ts";
import type { Thumbs } from "#ui/builder/thumbs/thumbs.ts";
import type { Library } from "#ui/builder/uploads/library.ts";

/** The features that the till's screens switch off. `start` loads each one only if it is switched on. */
export class OptionalFeatures {
  /**
   * Undefined until `start` has got as far as the project, and for good if the chrome has no
   * frames.
   */
  frames: FramesUi | undefined;
  /** For the strips panel, which is built before the library has loaded. */
  readonly forStrips: Pick<StripsContext, "library" | "controls" | "cutMotif">;
  readonly #inst: Inst;
  readonly #refs: Refs;
  #library: Library | undefined;

  constructor(inst: Inst, refs: Refs) {
    this.#inst = inst;
    this.#refs = refs;
    const { tracer, persistence } = inst.init;
    // One of the three is enough: a tracer, a persistence or the project menu. `start` reads the
    // decision back from `forStrips.library`.
    const mayHaveUploads = Boolean(tracer ?? persistence) || inst.chrome.projectMenu;
    // The panel can hold these from the beginning. Until the library is ready, `?.` makes each
    // call do nothing.
    const library = {
      flip: (id: string) => this.#library?.flip(id),
      rename: (id: string, name: string) => this.#library?.rename(id, name),
      askRemove: (ids: readonly string[]) => this.#library?.askRemove(ids),
    };
    // Created empty here so that the panel can place them straight away. `#startUploads` hands the
    // same elements to the code that brings them to life.
    const controls = { buttons: h("div", { class: "chips" }), status: h("div", { class: "lib-status", hidden: true }) };
    const cutMotif = () => void this.#cutMotif().catch((error: unknown) => logError("cutter", error));
    // Spreading a falsy value adds no key. With a persistence but no tracer, for example, the
    // object holds `library` and nothing else.
    this.forStrips = { ...(mayHaveUploads && { library }), ...(tracer && refs.strips && { controls, cutMotif }) };
  }

  /** The uploads come first: a restored design may use them. */
  async start(thumbs: Thumbs): Promise<void> {
    if (this.forStrips.library) await this.#startUploads();
    await this.#initProject(thumbs);
  }

  async #cutMotif(): Promise<void> {
    const inst = this.#inst;
    const { store } = inst;
    const library = store.lib;
    const { openMotifDialog } = await import("#ui/builder/cutter/motif-dialog.ts");
    if (inst.disposed) return;
    openMotifDialog(inst, library, (tiles) => {
      store.addUploads(tiles.map((tile) => ({ ...tile, id: store.nextUploadId() })));
      inst.toast(t("toast.motifsAdded", { n: tiles.length }));
    });
  }

  async #startUploads(): Promise<void> {
    const inst = this.#inst;
    const { controls } = this.forStrips;
    const [{ Library }, mountable] = await Promise.all([
      import("#ui/builder/uploads/library.ts"),
      controls && import("#ui/builder/uploads/controls.ts"),
    ]);
    if (inst.disposed) return;
    const library = new Library(inst);
    await library.init();
    if (inst.disposed) return;
    // Set only after `init` has finished, so the panel's callbacks cannot reach a library that is
    // still loading.
    this.#library = library;
    // `flatMap` with an empty array drops a missing element: without the strips panel, the stage
    // is the only target left.
    const dropTargets = [this.#refs.strips, this.#refs.stage].flatMap((target) => target ?? []);
    // Without the controls there is no status line, so the library's notices are shown as toasts
    // instead.
    if (controls) mountable?.mountLibraryControls(inst, library, { ...controls, dropTargets });
    else for (const { text } of library.notices) inst.pToast(text);
  }

  async #initProject(thumbs: Thumbs): Promise<void> {
    const inst = this.#inst;
    const { store, chrome } = inst;
    // A design passed in by the host is neither autosaved, nor replaced by the last one, nor
    // opened with frames.
    const ownsDesign = !inst.init.hostState;
    const [menu, autosave, framesModule] = await Promise.all([
      chrome.projectMenu ? import("#ui/builder/project/project-menu.ts") : undefined,
      chrome.projectMenu && ownsDesign ? import("#ui/builder/project/autosave.ts") : undefined,
      chrome.frames ? import("#ui/builder/setups/frames-feature.ts") : undefined,
    ]);
    if (inst.disposed) return;
    menu?.initProjectMenu(inst, this.#refs);
    autosave?.startAutosave(inst);
    const { ui, setups } = framesModule?.createFramesFeature(inst, thumbs) ?? {};
    this.frames = ui;
    // Awaited before the restore, because the callback given to `restoreLast` may call
    // `openWithFrames`.
    await setups?.loadSetups();
    await autosave?.restoreLast(inst, () => menu?.startFresh(inst, () => setups?.openWithFrames()));
    // Judged after the restore, so that a design that came back with assigned groups is left
    // alone.
    const isBlank = !Object.values(store.state.groupAssignments).some(Boolean);
    // `openWithFrames` acts as well as answers, so it has to stay last in the condition. The view
    // is fitted only if it returns something truthy.
    if (!inst.disposed && ownsDesign && isBlank && setups?.openWithFrames()) inst.raf(() => inst.fit());
  }
}
