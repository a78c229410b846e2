/*
 * Connects the strips panel with the upload library: buttons and a menu start its actions, a
 * status area shows progress and notices, and a drop zone covers the given targets. Picked and
 * dropped files both end in `library.add`. The library answers through two hooks that are set
 * here, `undoToast` and `onChange`. Button labels and the status are written by functions that run
 * once at the start and again through `inst.onLang`.
 */
import { t } from "#pattern/strings/lookup.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { h, type Props, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { Toast } from "#ui/builder/env/toast.ts";
import { ACCEPT, isImageFile } from "#ui/builder/library/constants.ts";
import { createMenu } from "#ui/builder/panels/menu.ts";
import type { Library } from "#ui/builder/uploads/library.ts";
import { fromDrop, fromInput } from "#ui/builder/uploads/pictures.ts";
import { button } from "#ui/builder/widgets.ts";

const UNDO_MS = 9000;

/** `buttons` and `status` are the strips panel's two places for them. */
export function mountLibraryControls(
  inst: Inst,
  library: Library,
  places: { readonly buttons: HTMLElement; readonly status: HTMLElement; readonly dropTargets: readonly HTMLElement[] },
): void {
  places.buttons.prepend(...addButtons(inst, library));
  showStatus(inst, library, places.status);
  installDropZone(inst, library, places.dropTargets);
  const undoBar = new Toast(inst, () => inst.mk("div", { class: "toast undo-bar", role: "status" }));
  // The bar gets a new text and button at each removal, so the button runs the undo that belongs
  // to the text beside it.
  library.undoToast = (text, run) => undoBar.show([text, undoBar.button({ label: t("lib.undo"), run })], UNDO_MS);
}

function addButtons(inst: Inst, library: Library): HTMLElement[] {
  const chooser = (props: Props) => {
    const onchange = () => {
      const files = [...(input.files ?? [])];
      // The files are copied before this, because clearing the value empties the input's own list.
      // Without the clearing, picking the same file twice in a row would fire no second change
      // event.
      input.value = "";
      if (files.length > 0) void library.add(fromInput(files));
    };
    const input: HTMLInputElement = inst.mk("input", { type: "file", multiple: true, onchange, ...props });
    return () => input.click();
  };
  const labelled = (element: HTMLButtonElement, key: string, { tip = false, suffix = "" } = {}) => {
    // Without a tip the last argument is `false`, which `Object.assign` ignores, so the title is
    // left alone.
    const label = () => Object.assign(element, { textContent: t(key) + suffix }, tip && { title: t(`${key}.tip`) });
    label();
    inst.onLang(label);
    return element;
  };
  const item = (key: string, run: () => unknown, className = "") =>
    labelled(button("", run, { class: className }), key);
  const more = labelled(h("button", { type: "button", class: "btn small" }), "lib.more", { suffix: " ▾" });
  createMenu(inst, more, [
    item("lib.exportLib", () => library.exportJson()),
    item("lib.importLib", () => inst.pickFile(".json,application/json", (file) => void library.importJson(file))),
    item("lib.removeAll", () => library.askRemoveAll(), "danger"),
  ]);
  // The dialog picks a folder instead of single files, and hands over what lies in it at every
  // depth.
  const addFolder = button("", chooser({ webkitdirectory: true }), { class: "btn small primary" });
  return [
    labelled(addFolder, "lib.addFolder", { tip: true }),
    labelled(button("", chooser({ accept: ACCEPT })), "lib.addImages", { tip: true }),
    more,
  ];
}

/** The progress row is changed in place, so that its button can be pressed while the count runs. */
function showStatus(inst: Inst, library: Library, status: HTMLElement): void {
  const [count, bar, notices] = [h("span"), h("progress", { max: 100 }), h("div", { class: "stack" })];
  const cancel = button("", () => library.cancel());
  const progress = h("div", { role: "status" }, h("div", { class: "row spread" }, count, cancel), bar);
  const showNotices = rememberLast((list: Library["notices"], label: string) =>
    notices.replaceChildren(
      ...list.map(({ id, text }) =>
        h(
          "div",
          { class: "lib-notice row spread", role: "status" },
          h("span", null, text),
          button("✕", () => library.dismiss(id), { class: "icon-btn", "aria-label": label }),
        ),
      ),
    ),
  );
  function draw(): void {
    const { done = 0, total = 0, running = false } = library.intake ?? {};
    // Asked before anything changes, because hiding or replacing the focused button would lose the
    // focus.
    const hadFocus = status.contains(inst.active());
    progress.hidden = !running;
    status.hidden = !running && library.notices.length === 0;
    setText(count, t("lib.progress", { done, total }));
    setText(cancel, t("lib.cancel"));
    // 3 of 8 gives 38. A total of zero is caught first, since dividing by it would give NaN.
    bar.value = total === 0 ? 0 : Math.round((100 * done) / total);
    showNotices(library.notices, t("lib.dismiss"));
    // Focus that was in the status area moves to the wrapper, unless it still rests on the cancel
    // button of a running intake.
    if (hadFocus && !(running && inst.active() === cancel)) inst.wrapper.focus({ preventScroll: true });
  }
  status.append(progress, notices);
  library.onChange = draw;
  inst.onLang(draw);
  draw();
}

function installDropZone(inst: Inst, library: Library, targets: readonly HTMLElement[]): void {
  const zone = inst.mk("div", { class: "drop-zone lib-drop" });
  const hide = () => (zone.hidden = true);
  // While a drag is under way the browser reveals the types but not the files, so this test works
  // for every drag event.
  const filesOf = ({ dataTransfer }: DragEvent) => (dataTransfer?.types.includes("Files") ? dataTransfer : undefined);
  for (const target of targets) {
    const show = (event: DragEvent) => {
      const transfer = filesOf(event);
      if (!transfer) return;
      // Cancelling the event is what tells the browser that this target accepts a drop.
      event.preventDefault();
      transfer.dropEffect = "copy";
      const { left, top, width, height } = target.getBoundingClientRect();
      Object.assign(zone.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
      Object.assign(zone, { hidden: false, textContent: t("lib.dropHere") });
    };
    const drop = (event: DragEvent) => {
      const transfer = filesOf(event);
      // A design file is left to travel on, which is why this returns before the event is stopped.
      if (!transfer || (inst.chrome.projectMenu && isDesignDrop(transfer))) return;
      event.preventDefault();
      event.stopPropagation();
      // `fromDrop` has to be called within the event, since the browser empties the transfer
      // afterwards. Only its result may be awaited.
      void fromDrop(transfer).then((pictures) => library.add(pictures));
    };
    inst.on(target, "dragenter", show, true);
    inst.on(target, "dragover", show, true);
    // `relatedTarget` is the element being entered. Moving between children of the target also
    // fires this event and must not hide the zone. Leaving the window gives `null`, which is not
    // contained, so the zone goes.
    inst.on(target, "dragleave", ({ relatedTarget }) => target.contains(relatedTarget as Node | null) || hide(), true);
    inst.on(target, "drop", drop, true);
  }
  // A file that misses the zones must not open in the window.
  for (const type of ["dragover", "drop"] as const) {
    inst.on(inst.wrapper, type, (event) => filesOf(event) && event.preventDefault());
  }
  // In the capture phase the wrapper comes before the targets inside it, so the zone is hidden
  // even though `drop` stops the event there.
  inst.on(inst.wrapper, "drop", hide, true);
  inst.on(window, "dragend", hide, true);
}

/** A drop with a design file and no pictures is handled by the project menu, wherever it lands. */
const isDesignDrop = ({ files }: DataTransfer): boolean =>
  [...files].some(({ name }) => /\.tappe$/i.test(name)) && ![...files].some(isImageFile);
