/*
 * Wires a builder's project commands: top-bar buttons, shortcuts and file drop, plus the reset to
 * a fresh design. Only the buttons need a `.top-actions` element; drop and keys are installed
 * without one. Each command is handed on to a dialog or file action along with the same `inst`.
 */
import { t } from "#pattern/strings/lookup.ts";
import { h, setTip } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { ico } from "#ui/builder/icons.ts";
import { openDesignsDialog } from "#ui/builder/project/designs-dialog.ts";
import { installDrop, pickAndOpenFile, saveToFile } from "#ui/builder/project/file-actions.ts";
import { openAboutDialog, openFeedbackDialog } from "#ui/builder/project/info-dialogs.ts";
import type { Refs } from "#ui/builder/shell/shell.ts";
import { button } from "#ui/builder/widgets.ts";

const FOLDER = "M2.5 4.5h5l2 2h8v9h-15z";

/** The top bar's buttons, Ctrl+S, Ctrl+O, and dropping design files. */
export function initProjectMenu(inst: Inst, refs: Refs): void {
  const actions = inst.q(".top-actions");
  if (actions) addButtons(inst, actions, refs);
  installDrop(inst);
  inst.keydown((event) => {
    const key = event.key.toLowerCase();
    // Other keys, Alt combinations and presses under an open modal keep their usual effect. Past
    // this line the key is s or o, which the plain `else` below relies on.
    if (!(event.ctrlKey || event.metaKey) || event.altKey || inst.modalOpen() || (key !== "s" && key !== "o")) return;
    event.preventDefault();
    if (key === "s") void saveToFile(inst);
    else pickAndOpenFile(inst);
  });
}

/** `openWithFrames` puts the user's usual frames on the new design. */
export function startFresh(inst: Inst, openWithFrames?: () => unknown): void {
  // The reset has to come first, or it would wipe the frames that `openWithFrames` puts in.
  inst.store.resetAll();
  openWithFrames?.();
  inst.store.setOptions({ orderNo: "" });
  inst.session.name = "";
  inst.raf(() => inst.fit());
  inst.pToast(t("proj.fresh.done"));
}

function addButtons(inst: Inst, actions: HTMLElement, refs: Refs): void {
  // The text gets its own span because setting `textContent` on the button would remove its icon.
  const designsLabel = h("span");
  const designs = button("", () => openDesignsDialog(inst), { class: "btn small quiet" });
  const feedback = button("", () => openFeedbackDialog(inst), { class: "btn small quiet" });
  const about = button("i", () => openAboutDialog(inst), { class: "icon-btn" });
  designs.append(ico(FOLDER), designsLabel);
  const label = () => {
    designsLabel.textContent = t("proj.designs");
    designs.title = t("proj.designs.tip");
    Object.assign(feedback, { textContent: t("proj.feedback"), title: t("proj.feedback.tip") });
    setTip(about, t("proj.about"));
  };
  label();
  inst.onLang(label);
  // Without an undo button it goes before export, and with neither at the end, since
  // `insertBefore` with null appends.
  actions.insertBefore(designs, refs.undo ?? refs.export ?? null);
  designs.after(feedback);
  actions.insertBefore(about, refs.export ?? null);
}
