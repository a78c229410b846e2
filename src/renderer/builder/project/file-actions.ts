/*
 * Moves designs between the store and files on disk. Files come in through a picker or a drop, and
 * both ways lead through the same size check, parsing and apply step. Applying replaces the design
 * in the store, and a note in the file is shown in a dialog of its own. Saving goes the other way:
 * the store is turned into text and handed over as a download.
 */
import { t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { today } from "#ui/builder/export/file-names.ts";
import { downloadText } from "#ui/builder/hand-over.ts";
import { logWarning } from "#ui/builder/log.ts";
import {
  adoptTiles,
  buildFile,
  type DesignContent,
  FILE_EXT,
  parseFile,
  safeFileName,
} from "#ui/builder/project/design-file.ts";
import type { Store } from "#ui/builder/store/store.ts";

const MAX_FILE = 40 * 1024 * 1024;

/**
 * The order number serves as the name if there is one, otherwise a general title with today's
 * date.
 */
export const defaultName = ({ state }: Store): string =>
  state.exportOptions.orderNo.trim() || `${t("proj.untitled")} ${today()}`;

export const currentName = (inst: Inst): string => inst.session.name.trim() || defaultName(inst.store);

/** Opening a design is one undo step. */
export function applyFile(inst: Inst, { name, note, state, tiles }: DesignContent, closeDialogs?: () => void): void {
  const { store } = inst;
  if (state) {
    // Adopting comes first, because it adds the missing tiles to the store and returns a state
    // that refers to them by the store's own ids.
    store.loadDesign(adoptTiles(store, state, tiles));
    inst.session.name = name ?? "";
    closeDialogs?.();
    inst.raf(() => inst.fit());
    // The default name is worked out after loading, so it uses the order number of the opened
    // design.
    inst.pToast(t("proj.opened", { name: name || defaultName(store) }));
  } else if (!note) inst.pToast(t("proj.nodesign"));
  // Shown last, so that closing the other dialogs cannot come after it. A file with a note and no
  // design ends up here without a message.
  if (note) showNote(inst, note);
}

function showNote(inst: Inst, note: string): void {
  const { body } = inst.openDialog("projNoteDlg", t("proj.note.title"), "narrow");
  body.append(h("p", { class: "proj-note", dir: "auto" }, note));
}

async function openFileObject(inst: Inst, file: File, closeDialogs?: () => void): Promise<void> {
  // The size is known without reading, so a file over 40 MiB is refused before its text is loaded
  // into memory.
  if (file.size > MAX_FILE) {
    inst.pToast(t("proj.toobig"));
    return;
  }
  try {
    const content = parseFile(await file.text());
    // The instance may have been disposed while the file was being read.
    if (!inst.disposed) applyFile(inst, content, closeDialogs);
  } catch (error) {
    logWarning("open file", error);
    inst.pToast(t("proj.badfile"));
  }
}

export const pickAndOpenFile = (inst: Inst, closeDialogs?: () => void): void =>
  inst.pickFile(`${FILE_EXT},.json,application/json`, (file) => void openFileObject(inst, file, closeDialogs));

export async function saveToFile(inst: Inst, name = currentName(inst)): Promise<void> {
  const text = JSON.stringify(buildFile(inst.store, { kind: "design", name, withDesign: true }));
  // A name made of nothing but dots, dashes and spaces is empty after cleaning and gets the fixed
  // one.
  const fileName = (safeFileName(name) || "tappe-design") + FILE_EXT;
  if (await downloadText(inst, "design", text, fileName)) inst.pToast(t("proj.saved.file", { name }));
}

export function installDrop(inst: Inst): void {
  const { wrapper } = inst;
  const overlay = inst.mk("div", { class: "drop-zone proj-drop" });
  const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes("Files") ?? false;
  // Every child that the pointer crosses reports its own entering and leaving.
  let depth = 0;
  const setDepth = (next: number) => {
    // Moving from the wrapper onto a child counts 1, 2 and back to 1, so the overlay stays
    // visible. The lower bound keeps a surplus leave event from spoiling the next count.
    depth = Math.max(0, next);
    Object.assign(overlay, { hidden: depth === 0, textContent: t("proj.drop") });
  };
  inst.on(wrapper, "dragenter", (event) => hasFiles(event) && setDepth(depth + 1));
  inst.on(wrapper, "dragleave", (event) => hasFiles(event) && setDepth(depth - 1));
  // Without this the browser does not accept the wrapper as a drop target and sends no drop event.
  inst.on(wrapper, "dragover", (event) => hasFiles(event) && event.preventDefault());
  // In the capture phase, because a zone inside may keep the drop to itself.
  inst.on(wrapper, "drop", () => setDepth(0), true);
  inst.on(wrapper, "drop", (event) => {
    // Otherwise the browser would open a file of another kind.
    if (hasFiles(event)) event.preventDefault();
    // The first design file is opened, and any others dropped with it are ignored.
    const file = [...(event.dataTransfer?.files ?? [])].find(({ name }) => name.toLowerCase().endsWith(FILE_EXT));
    if (file) void openFileObject(inst, file);
  });
}
