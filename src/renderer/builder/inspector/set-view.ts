import { ltr, t } from "#pattern/strings/lookup.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import { sheetOverhang } from "#pattern/template/overhang.ts";
import { wajabOf } from "#pattern/template/sizing.ts";
import { type Child, h, setText } from "#ui/builder/dom.ts";
import { sizeWithUnit, type View, viewSection } from "#ui/builder/inspector/context.ts";
import { piecesSection } from "#ui/builder/inspector/pieces.ts";
import { quickSection } from "#ui/builder/inspector/quick-actions.ts";
import { sizeRow } from "#ui/builder/inspector/size-row.ts";
import { styleSection } from "#ui/builder/inspector/style-section.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import { eyeToggle, lockToggle } from "#ui/builder/panels/locks.ts";
import { sheetSection, type SizeContext, wajabSection } from "#ui/builder/panels/size-sections.ts";
import { isFixedSheet } from "#ui/builder/store/state.ts";
import { trim } from "#ui/builder/units.ts";
import { linkButton, note, stack } from "#ui/builder/widgets.ts";

const sheetSize = ({ store }: View) => sizeWithUnit(store, store.built.sheet.width, store.built.sheet.height);

export function viewSet(view: View): Child[] {
  const { store, live } = view;
  const size = h("span", { class: "unit" });
  keepLive(live, () => setText(size, sheetSize(view)));
  const head = h(
    "header",
    { class: "insp-head stack" },
    h("div", { class: "title-row" }, h("h2", null, t("insp.wholeSet")), size),
    store.readOnly && note(t("ro.note")),
  );
  if (store.readOnly) return [head, framesSection(view)];
  return [
    head,
    view.frames()?.createFramesCard(),
    styleSection(view),
    ...sizeSections(view),
    framesSection(view),
    piecesSection(view),
    quickSection(view),
  ];
}

function sizeSections(view: View): HTMLElement[] {
  const { inst, store, live } = view;
  const context: SizeContext = {
    inst,
    store,
    toast: inst.toast,
    fit: () => inst.fit(),
    sizeRow: (param) => sizeRow(view, param),
  };
  const isTooSmall = () => sheetOverhang(store) !== null;
  const sheetSummary = () => [
    isTooSmall() && t("sheet.tooSmall"),
    sheetSize(view),
    isFixedSheet(store.state.params) && t("sheet.fixedShort"),
  ];
  return [
    viewSection(view, {
      id: "wajab",
      title: t("insp.wajab"),
      tip: t("insp.wajabTip"),
      open: true,
      summary: () => `${ltr(trim(wajabOf(store.state.params)))} ${t("size.wajabUnit")}`,
      body: wajabSection(context, live),
    }),
    viewSection(view, {
      id: "sheet",
      title: t("sheet.head"),
      open: false,
      force: isTooSmall,
      summary: () => sheetSummary().filter(Boolean).join(" · "),
      body: sheetSection(context, live, store.state.unit),
    }),
  ];
}

function framesSection(view: View): HTMLElement {
  const { store } = view;
  const locks = store.readOnly ? 0 : store.lockedIds.length;
  const unlockAll = linkButton(t("lock.unlockAll"), () => store.unlockAll());
  return viewSection(view, {
    id: "frames",
    title: t("insp.frames"),
    open: store.readOnly,
    summary: () => [progress(store.items.length - store.emptyItems.length, store.items.length)],
    body: stack(
      ...store.frames.map((frame) => frameRow(view, frame)),
      locks > 0 && h("p", { class: "note" }, t("lock.count", { n: locks }), " ", unlockAll),
    ),
  });
}

function progress(filled: number, total: number): HTMLElement {
  const done = filled === total ? "done" : "";
  return h("span", { class: `progress ${filled === 0 ? "none" : done}` }, t("count.of", { n: filled, total }));
}

function frameRow(view: View, { id, label }: Frame): HTMLElement {
  const { store, live } = view;
  const items = store.frameItems(id);
  const filled = items.filter((item) => store.effective(item)).length;
  const size = h("small");
  keepLive(live, () => {
    const frame = store.frame(id);
    if (frame) setText(size, sizeWithUnit(store, frame.outer.w, frame.outer.h));
  });
  const bar = h("span", { class: "fill-bar" });
  bar.style.setProperty("--share", `${(100 * filled) / (items.length || 1)}%`);
  const onclick = () => {
    store.selectFrame(id);
    view.zoomToFrame(id);
  };
  const row = h(
    "div",
    { class: "frame-row", dataset: { frame: id } },
    h("button", { type: "button", onclick }, h("b", null, label), size, progress(filled, items.length), bar),
    eyeToggle(store, id, label, live),
    !store.readOnly && lockToggle(store, id, live),
  );
  row.classList.toggle("locked", store.isLocked(id));
  row.classList.toggle("hidden", store.isHidden(id));
  return row;
}
