/*
 * Builds the export dialog: an overhang warning, the empty places, the sheet options and one
 * download row per format. The warning follows the store through a subscription that ends when the
 * dialog closes, while the list of empty places is worked out once, on opening. The options write
 * straight to the store, and a download reads them back from there. The rows share one status
 * line, and a failed export is reported in it.
 */
import { t } from "#pattern/strings/lookup.ts";
import { sheetOverhang } from "#pattern/template/overhang.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import { h, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { buildExport } from "#ui/builder/export/build-export.ts";
import type { ExportKind } from "#ui/builder/export/file-names.ts";
import { logError } from "#ui/builder/log.ts";
import { overflowFixes, overhangMessage, soon } from "#ui/builder/panels/overflow.ts";
import type { Store } from "#ui/builder/store/store.ts";

interface ExportHooks {
  readonly jumpTo: (itemId: string) => void;
  readonly toast: (message: string) => void;
  readonly fit?: () => void;
}

/**
 * Limits typing only: a longer number already in the store is still shown whole.
 */
const MAX_ORDER_NO_LENGTH = 24;

/** Warns of empty places and a sheet that is too small, but never refuses to export. */
export function openExportDialog(inst: Inst, hooks: ExportHooks): void {
  const { store } = inst;
  const { body, close, closed } = inst.openDialog("export", t("ex.title"), "export-dlg");
  // An already aborted signal fires no further event, so a subscription made after this point
  // would never be ended.
  if (closed.aborted) return;
  const overflow = overflowBox(inst, hooks);
  // `subscribe` is called now, and the function it returns becomes the abort listener that
  // unsubscribes.
  closed.addEventListener("abort", store.subscribe(overflow.update), { once: true });
  // The dialog closes first, so the jump does not happen behind it.
  const jumpTo = (itemId: string) => {
    close();
    hooks.jumpTo(itemId);
  };
  const status = h("p", { class: "note", role: "status" });
  body.append(
    overflow.element,
    readiness(store, jumpTo),
    h(
      "div",
      { class: "export-columns" },
      sheetOptions(inst),
      h(
        "section",
        null,
        h("h4", { class: "sub-head" }, t("ex.download")),
        ...(["ai", "svg", "png"] as const).map((kind) => formatRow(inst, kind, status, hooks.toast)),
        status,
      ),
    ),
  );
}

function overflowBox(inst: Inst, { toast, fit = () => {} }: ExportHooks) {
  const { store } = inst;
  const fixes = overflowFixes(store, soon(inst, fit), toast);
  const text = h("p");
  const element = h(
    "div",
    { class: "note warn", role: "status" },
    h("b", null, t("ex.cut")),
    text,
    h("div", { class: "chips" }, ...fixes.buttons),
  );
  // Without an overhang the box is only hidden and keeps its old text. `shrinkTo` is read after
  // `refresh()`, so that the sentence about shrinking agrees with the refreshed buttons.
  const update = () => {
    const overhang = sheetOverhang(store);
    element.hidden = !overhang;
    if (!overhang) return;
    fixes.refresh();
    const sentences = [t("ex.cutSub"), overhangMessage(overhang, store.state.unit)];
    if (fixes.shrinkTo === null) sentences.push(t("sheet.shrinkNone"));
    setText(text, sentences.join(" "));
  };
  // Sets the box up for its first display, without waiting for a change in the store.
  update();
  return { element, update };
}

function readiness(store: Store, jumpTo: (itemId: string) => void): HTMLElement {
  const empty = store.emptyItems;
  if (empty.length === 0) return h("div", { class: "note ok" }, h("b", null, t("ex.ok")), h("p", null, t("ex.okSub")));
  // Groups by label, so frames with equal labels share an entry, and items without a frame go
  // under "ex.other". With three empty items in one frame and two in none, the heading counts 5
  // and the two entries count 3 and 2.
  const gaps = [...groupBy(empty, (item) => store.frameOf(item)?.label ?? t("ex.other"))].map(([label, items]) =>
    h(
      "details",
      null,
      h("summary", null, t("ex.gap", { label, n: items.length })),
      h(
        "div",
        { class: "chips" },
        ...items.map((item) =>
          h("button", { type: "button", class: "chip", onclick: () => jumpTo(item.id) }, item.label),
        ),
      ),
    ),
  );
  const heading = h("b", null, t("ex.warn", { n: empty.length }));
  return h("div", { class: "note warn" }, heading, h("p", null, t("ex.warnSub")), ...gaps);
}

function sheetOptions(inst: Inst): HTMLElement {
  const { store } = inst;
  const { exportOptions, includeOutlines } = store.state;
  // The id comes from `inst.uid` because the label below refers to it.
  const orderNo = h("input", {
    id: inst.uid("orderNo"),
    type: "text",
    dir: "ltr",
    autocomplete: "off",
    maxLength: MAX_ORDER_NO_LENGTH,
    placeholder: t("ex.orderPh"),
    value: exportOptions.orderNo,
  });
  // The text is stored as typed; `buildExport` cleans it for the file's label.
  orderNo.addEventListener("input", () => store.setOptions({ orderNo: orderNo.value }));
  return h(
    "section",
    null,
    h("h4", { class: "sub-head" }, t("ex.onSheet")),
    h(
      "div",
      { class: "field" },
      h("label", { htmlFor: orderNo.id }, t("ex.orderNo")),
      h("small", null, t("ex.orderHelp")),
      orderNo,
    ),
    checkBox("ex.info", exportOptions.infoBlock, (infoBlock) => store.setOptions({ infoBlock })),
    checkBox("ex.crop", exportOptions.cropMarks, (cropMarks) => store.setOptions({ cropMarks })),
    checkBox("ex.guides", exportOptions.workspaceGuides, (workspaceGuides) => store.setOptions({ workspaceGuides })),
    checkBox("ex.outlines", includeOutlines, (checked) => store.setIncludeOutlines(checked)),
  );
}

/**
 * Each key needs a second text whose key ends in "Help": "ex.crop" also looks up "ex.cropHelp".
 */
const described = (key: string) =>
  h("span", { class: "described" }, h("b", null, t(key)), h("small", null, t(`${key}Help`)));

function checkBox(key: string, checked: boolean, onChange: (checked: boolean) => void): HTMLElement {
  const box = h("input", { type: "checkbox", checked });
  box.addEventListener("change", () => onChange(box.checked));
  return h("label", { class: "export-option" }, box, described(key));
}

function formatRow(inst: Inst, kind: ExportKind, status: HTMLElement, toast: ExportHooks["toast"]): HTMLElement {
  const ext = `.${kind}`;
  const button = h(
    "button",
    { type: "button", class: `btn small${kind === "ai" ? " primary" : ""}` },
    t("ex.download"),
  );
  const download = async () => {
    // Blocks a second click on this row while its file is being made; the other rows stay enabled.
    button.disabled = true;
    status.textContent = t("ex.preparing", { ext });
    // A frame callback runs before the paint and a timer set within it after that, hence the two
    // nested waits.
    try {
      // Making the file blocks the thread, so the status line is painted first.
      await new Promise<void>((resolve) => inst.raf(() => inst.setTimeout(resolve)));
      // The order number is read after the wait, so it is the store's latest.
      const { data, type, name } = await buildExport(inst.store, kind, inst.store.state.exportOptions.orderNo);
      // The success message waits for the delivery, and a rejection here ends in the same `catch`
      // as a failed build.
      await inst.deliver(kind, data, name, type);
      toast(t("ex.saved", { name }));
      status.textContent = "";
    } catch (error) {
      logError("export", error);
      status.textContent = t("ex.fail", { ext, msg: messageOf(error) });
    }
    // Reached after success and failure alike, since the `catch` does not rethrow.
    button.disabled = false;
    // Disabling a focused button can cost it the focus. It is taken back only when `inst.active()`
    // returns nothing, so as not to pull it from another control.
    if (!inst.active()) button.focus();
  };
  button.addEventListener("click", () => void download());
  return h(
    "div",
    { class: "export-format", "data-kind": kind },
    described(`ex.${kind}`),
    h("code", { dir: "ltr" }, ext),
    button,
  );
}
