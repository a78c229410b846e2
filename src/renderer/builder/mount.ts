/*
 * Builds a builder inside a container and returns the handle through which the host steers it.
 * `mount` makes the instance with its store, writes the shell, creates the parts and wires the
 * buttons in that order, since each step uses what an earlier one returned. Loading the tiles and
 * starting the parts go on in `startUp` after `mount` has returned. The `Inst` is passed through
 * these steps and collects the clean-ups that `dispose` runs.
 */
import type { TileLibrary } from "#pattern/render/tile.ts";
import { getLang, isRtl, type Lang, setLang, setStringOverrides, t, type Texts } from "#pattern/strings/lookup.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import { applyI18n } from "#ui/builder/apply-i18n.ts";
import { h } from "#ui/builder/dom.ts";
import { type Chrome, chromeFor } from "#ui/builder/env/chrome.ts";
import { Inst, type InstInit, plainData } from "#ui/builder/env/inst.ts";
import type { ExportKind } from "#ui/builder/export/file-names.ts";
import { fillEmpty } from "#ui/builder/inspector/quick-actions.ts";
import { fallbackTiles } from "#ui/builder/library/fallback-tiles.ts";
import { logError, logWarning } from "#ui/builder/log.ts";
import { createParts, type Parts } from "#ui/builder/parts.ts";
import { handleKey } from "#ui/builder/shell/keyboard.ts";
import { Refresher } from "#ui/builder/shell/refresh.ts";
import { type Refs, refsOf, shellHtml } from "#ui/builder/shell/shell.ts";
import { toggleShortcuts } from "#ui/builder/shell/shortcuts.ts";
import { initLanguageSwitch, initUnitSwitch } from "#ui/builder/shell/switches.ts";
import type { StoreOptions } from "#ui/builder/store/design.ts";
import { Store } from "#ui/builder/store/store.ts";
import { installStyles } from "#ui/builder/stylesheet.ts";

export type BuilderTheme = "light" | "dark";

/**
 * Leaving it undefined is a valid choice and gives the sample strips, whereas a promise that
 * resolves to nothing counts as a failed load.
 */
type LibrarySource = TileLibrary | Promise<TileLibrary> | undefined;

/**
 * `chrome` and `hostState` are left out of the inherited options because `createInstance` derives
 * them: the first from the partial `chrome` below, the second from whether `state` was given.
 */
interface MountOptions extends Partial<Omit<InstInit, "chrome" | "hostState">>, Pick<StoreOptions, "garment"> {
  /** Becomes the language of the pattern engine, for the whole page. */
  readonly lang: Lang;
  readonly theme?: BuilderTheme;
  readonly chrome?: Partial<Chrome>;
  /**
   * Giving one also marks the design as the host's, which keeps the autosave from loading or
   * restoring another over it.
   */
  readonly state?: SetState;
  /** Without one, two sample strips are shown. */
  readonly library?: LibrarySource;
  /** The host's own wording, while the builder lives. */
  readonly strings?: Texts;
  /** For the style element, where the stylesheet cannot be adopted. */
  readonly nonce?: string;
  /** Called with the store's mutable state, including on every step of a drag. Copy it to keep it. */
  readonly onChange?: (state: SetState) => void;
}

interface ExportedFile {
  /** Text for "svg", else bytes. */
  readonly data: string | Uint8Array;
  readonly mime: string;
  readonly filename: string;
}

export interface BuilderHandle {
  readonly store: Store;
  readonly dispose: () => void;
  /** Replaces the design and empties the history, also for a viewer. */
  readonly setState: (state: SetState) => void;
  /**
   * Resolves even if the library fails to load: the sample strips are then used, with a toast.
   * Passing `undefined` goes back to the samples without one.
   */
  readonly setLibrary: (library: LibrarySource) => Promise<void>;
  /** Returns a copy. */
  readonly getState: () => SetState;
  /**
   * Rejects if the export cannot be loaded or built, so the caller has to handle the failure.
   */
  readonly exportAs: (kind: ExportKind) => Promise<ExportedFile>;
  /**
   * Highlights an item and those linked with it until the pointer next moves over the canvas. Pass no id to clear it.
   */
  readonly highlight: (itemId: string | null | undefined) => void;
  readonly setLang: (lang: Lang) => void;
  readonly notify: Inst["pToast"];
}

/** Builds one builder as the last child of `container`. The handle works at once; the tiles arrive afterwards. */
export function mount(container: ParentNode, options: MountOptions): BuilderHandle {
  const inst = createInstance(container, options);
  const { store } = inst;
  const refs = writeShell(inst);
  const parts = createParts(inst, refs);
  wireShell(inst, refs, parts);
  // Not awaited, so that `mount` can return the handle at once. The `catch` is the only place
  // where a failed start is reported.
  startUp(inst, parts, options.library).catch((error: unknown) => logError("mount", error));
  // `applyLibrary` gives way at its `await` even when no library was passed, so this first emit
  // runs before any tiles are set. A second one follows once they are.
  store.emit();
  return {
    store,
    dispose: () => inst.dispose(),
    setState: (state) => store.loadDesign(state, false, true),
    setLibrary: (library) => applyLibrary(inst, library),
    // The round trip through JSON detaches nested objects too, and drops keys whose value is
    // `undefined`.
    getState: () => JSON.parse(JSON.stringify(store.state)) as SetState,
    exportAs: (kind) => exportAs(store, kind),
    // An empty string becomes `null` as well, and so clears the highlight.
    highlight: (itemId) => parts.highlight(itemId || null),
    setLang,
    notify: inst.pToast,
  };
}

function createInstance(container: ParentNode, options: MountOptions): Inst {
  // `library` is taken out under a name that is not used, so that it does not slip into `init` and
  // on into the instance. `mount` passes it to `startUp` itself.
  const { lang, theme = "light", chrome, state, strings = {}, nonce, garment, onChange, library: _, ...init } = options;
  const readOnly = Boolean(init.readOnly);
  // The host's wording and the language are set before the store and the shell are made, so that
  // texts looked up while building them are already right.
  const releaseStrings = setStringOverrides(strings);
  setLang(lang);
  const store = new Store({ local: init.persistence?.local, state, readOnly, garment, onChange });
  const wrapper = container.appendChild(h("div", { class: "tp", tabIndex: -1, "data-theme": theme }));
  // The wrapper must be attached by now: the root of a detached element is never the shadow root
  // it will end up in, and the styles would then go to the document.
  const root = wrapper.getRootNode();
  const releaseStyles = installStyles(root instanceof ShadowRoot ? root : document, nonce);

  const { keyboard = "scoped" } = init;
  // `readOnly` and `keyboard` come after the spread so that the normalised values win over what
  // the host passed, which may be undefined.
  const inst = new Inst(
    wrapper,
    { ...init, readOnly, keyboard, chrome: chromeFor(chrome, readOnly), hostState: state !== undefined },
    store,
  );
  // Registered first, so it runs after every other clean-up.
  inst.onDispose(() => {
    releaseStrings();
    releaseStyles();
    wrapper.remove();
  });
  // The store is made before the instance, which takes it as an argument, so the store's ways to
  // show messages can only be filled in here.
  store.notify = inst.toast;
  store.lockedTry = (id) =>
    inst.toast(t("lock.try", { label: store.lockLabel(id) }), {
      label: t("lock.unlock"),
      run: () => store.setLock(id, false),
    });
  return inst;
}

function writeShell(inst: Inst): Refs {
  const { wrapper, store } = inst;
  wrapper.innerHTML = shellHtml({ ...inst.chrome, readOnly: inst.readOnly });
  // Sets everything in the shell that depends on the language. It runs once now and again on each
  // change of language, before the store's own labels are renewed.
  const label = () => {
    wrapper.lang = getLang();
    wrapper.dir = isRtl() ? "rtl" : "ltr";
    applyI18n(wrapper);
  };
  label();
  inst.onLang(() => {
    label();
    store.relabel();
  });
  const refs = refsOf(wrapper);
  if (refs.strips) refs.strips.id = inst.uid("strips");
  if (refs.insp) refs.insp.id = inst.uid("insp");
  return refs;
}

function wireShell(inst: Inst, refs: Refs, parts: Parts): void {
  const { store } = inst;
  const refresher = new Refresher(inst, refs, parts);
  const openExport = () => void showExportDialog(inst, parts);
  // A control that the chrome leaves out has no element, and its action is then simply not wired.
  const onClick = (button: HTMLElement | undefined, action: () => void) => button && inst.on(button, "click", action);
  if (refs.unitSeg) initUnitSwitch(inst, refs.unitSeg);
  if (refs.langSeg) initLanguageSwitch(inst, refs.langSeg);
  onClick(refs.undo, () => store.undo());
  onClick(refs.redo, () => store.redo());
  onClick(refs.help, () => toggleShortcuts(inst));
  onClick(refs.export, openExport);
  onClick(refs.fit, () => inst.fit());
  onClick(refs.outlineBtn, () => store.setViewOutlines(!store.prefs.viewOutlines));
  onClick(refs.linksBtn, () => store.setShowLinks(!store.showLinks));
  onClick(refs.startDismiss, () => refresher.dismissStartCard());
  onClick(refs.startFill, () => fillEmpty(inst, "start.filledToast"));
  const actions = { openExport, pickFrame: (number: number) => parts.pickFrame(number) };
  inst.keydown((event) => handleKey(inst, actions, event));
}

/**
 * A library that cannot be loaded does not stop the start, since `applyLibrary` falls back to the
 * samples. The parts start only after the tiles are in the store.
 */
async function startUp(inst: Inst, parts: Parts, library: LibrarySource): Promise<void> {
  await applyLibrary(inst, library);
  if (!inst.disposed) await parts.start();
}

async function applyLibrary(inst: Inst, source: LibrarySource): Promise<void> {
  // Stays in force if the source is undefined, rejects or has no list. An empty list is still a
  // list and replaces the samples.
  let tiles: TileLibrary["tiles"] = fallbackTiles();
  try {
    const library = await source;
    // Testing `source` and not `library` tells "none was given" from "the one given is unusable".
    // Only the latter throws, and so leads to the warning and the toast.
    if (source && !Array.isArray(library?.tiles)) throw new Error("The library has no list of tiles.");
    tiles = library?.tiles ?? tiles;
  } catch (error) {
    logWarning("library", error);
    inst.toast(t("toast.libMissing"));
  }
  // The builder may have been disposed while the library was loading.
  if (inst.disposed) return;
  inst.store.baseTiles = tiles;
  inst.store.emit();
}

/**
 * The dialog's code is fetched on demand. A failed fetch is caught here and shown to the user,
 * which is why the caller can ignore the promise.
 */
async function showExportDialog(inst: Inst, parts: Parts): Promise<void> {
  try {
    const { openExportDialog } = await import("#ui/builder/export/export-dialog.ts");
    openExportDialog(inst, { jumpTo: (id) => parts.jumpTo(id), toast: inst.toast, fit: () => inst.fit() });
  } catch (error) {
    logError("export", error);
    inst.toast(t("ex.openFail", { msg: messageOf(error) }));
  }
}

/**
 * Nothing is caught here, unlike in the dialog, so a failure reaches the host as a rejected
 * promise.
 */
async function exportAs(store: Store, kind: ExportKind): Promise<ExportedFile> {
  const { buildExport } = await import("#ui/builder/export/build-export.ts");
  const { data, type, name } = await buildExport(store, kind, store.state.exportOptions.orderNo);
  return { data: await plainData(data), mime: type, filename: name };
}
