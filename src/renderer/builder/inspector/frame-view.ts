import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { getLang, t } from "#pattern/strings/lookup.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import { type ParamDef, PARAMS } from "#pattern/template/params.ts";
import { type Child, h, setText } from "#ui/builder/dom.ts";
import { fillSummary } from "#ui/builder/fill-summary.ts";
import { choiceControl } from "#ui/builder/inspector/choice-control.ts";
import { tileThumb, type View, viewSection } from "#ui/builder/inspector/context.ts";
import { pickPanel } from "#ui/builder/inspector/pick-panel.ts";
import { sizeRow } from "#ui/builder/inspector/size-row.ts";
import { workspace } from "#ui/builder/inspector/workspace.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import { lockNote, lockToggle } from "#ui/builder/panels/locks.ts";
import { askedNote } from "#ui/builder/panels/size-sections.ts";
import { button, buttonRow, group, linkButton, note, stack } from "#ui/builder/widgets.ts";

const isGap = ({ key, label, kind }: ParamDef) => kind === "length" && /gap|pitch/i.test(`${key} ${label}`);

export function viewFrame(view: View, frame: Frame): Child[] {
  const { store, live } = view;
  const params = PARAMS.filter(({ group: owner }) => owner === frame.id);
  const ofKind = (kind: ParamDef["kind"]) => params.filter((param) => param.kind === kind);
  const rows = (list: readonly ParamDef[]) => list.map((param) => sizeRow(view, param));
  const items = store.frameItems(frame.id);
  const filled = items.filter((item) => store.effective(item)).length;
  const lanes = items.filter(({ kind }) => kind === "lane");
  const areas = items.filter(({ kind }) => kind === "fill");
  const [choices, counts] = [ofKind("choice"), ofKind("count")];
  // Without lanes there is no lane list to show the gaps in, and a gap may be the reason why no lane fits.
  const lengths = ofKind("length").filter((param) => !isGap(param) || lanes.length === 0);
  return [
    frameHead(view, frame, spotsNote(filled, items.length)),
    choices.length > 0 &&
      !store.readOnly &&
      viewSection(view, {
        id: "frame.style",
        title: t("insp.style"),
        open: false,
        summary: () => t("insp.nOptions", { n: choices.length }),
        body: stack(...choices.map((param) => choiceControl(param, store, live))),
      }),
    params.length > 0 &&
      viewSection(view, {
        id: "frame.size",
        title: t("insp.frameSize"),
        open: true,
        body: stack(
          askedNote(view.inst, live),
          ...rows(lengths),
          counts.length > 0 && h("div", { class: "stack counts" }, ...rows(counts)),
        ),
      }),
    lanes.length > 0 &&
      viewSection(view, {
        id: "frame.lanes",
        title: t("insp.lanesHead"),
        open: true,
        summary: () => t("count.of", { n: filled, total: items.length }),
        body: stack(...rows(params.filter(isGap)), itemList(lanes.map((lane, index) => laneRow(view, lane, index)))),
      }),
    areas.length > 0 &&
      viewSection(view, {
        id: "frame.areas",
        title: t("insp.areasHead"),
        open: true,
        body: itemList(areas.map((area) => areaRow(view, area))),
      }),
  ];
}

function frameHead(view: View, frame: Frame, spots: string): HTMLElement {
  const { store, live } = view;
  return h(
    "header",
    { class: "insp-head stack" },
    h(
      "nav",
      { class: "crumb row spread" },
      linkButton(t("insp.back"), () => store.clearSelection()),
      button(t("insp.zoomTo"), () => view.zoomToFrame(frame.id)),
    ),
    h(
      "div",
      { class: "title-row" },
      h("h2", null, frame.label),
      !store.readOnly && lockToggle(store, frame.id, live, { withText: true }),
    ),
    !store.readOnly && lockNote(store, frame.id),
    store.picking && group(t("link.sel", { n: store.multi.length }), pickPanel(view)),
    view.frames()?.createFrameBadge(),
    workspace(view, frame.id),
    note(spots),
    !store.readOnly && frameLinks(view, frame),
  );
}

function spotsNote(filled: number, total: number): string {
  if (total === 0) return t("insp.noLanes");
  return filled < total ? t("insp.spotsEmpty", { n: total - filled, total }) : t("insp.spotsFull", { total });
}

function frameLinks({ inst, store }: View, { id, label }: Frame): HTMLElement | undefined {
  const shares = store.frameSharesWithOthers(id);
  const hasOwn = store.frameHasOwnLinks(id);
  if (!shares && !hasOwn) return undefined;
  const names = store.frameSharedWith(id).join(getLang() === "fa" ? "، " : ", ");
  const separate = () => store.unlinkFrame(id) > 0 && inst.toast(t("link.frameOwnToast", { label }));
  const follow = () => {
    store.relinkFrame(id);
    inst.toast(t("link.frameFollowToast", { label }));
  };
  return group(
    t("link.frameHead"),
    note(names ? t("link.frameShares", { names }) : t("link.frameOwn")),
    buttonRow(
      shares && button(t("link.frameOwnBtn"), separate, { title: t("link.frameOwnTip") }),
      hasOwn && button(t("link.frameFollowBtn"), follow),
    ),
  );
}

const itemList = (rows: readonly HTMLElement[]) =>
  h("ol", { class: "item-list" }, ...rows.map((row) => h("li", null, row)));

function laneRow(view: View, lane: SheetItem, index: number): HTMLElement {
  const tile = view.store.tile(view.store.effective(lane));
  const name = h("bdi", { class: "item-text" }, tile ? tileName(tile) : lane.label);
  return itemRow(view, lane, [h("span", { class: "number" }, index + 1), tileThumb(tile, 150, 22), name]);
}

function areaRow(view: View, area: SheetItem): HTMLElement {
  const { store, live } = view;
  const tile = store.tile(store.effective(area));
  const summary = h("span");
  keepLive(live, () => {
    const fill = store.fillOf(area.id);
    if (fill) setText(summary, `${area.label}: ${fillSummary(fill, tile)}`);
  });
  const text = h(
    "span",
    { class: "item-text" },
    summary,
    h("small", null, tile ? tileName(tile) : t("insp.emptyDrop")),
  );
  return itemRow(view, area, [h("span", { class: "number" }, "□"), text, tileThumb(tile, 60, 22)]);
}

function itemRow({ store }: View, item: SheetItem, content: readonly Child[]): HTMLElement {
  const { id } = item;
  const props = {
    type: "button",
    class: store.tile(store.effective(item)) ? "item-row" : "item-row empty",
    title: t(item.kind === "lane" ? "insp.selectLane" : "insp.selectArea"),
    "aria-pressed": store.picking && String(store.isPicked(id)),
    onclick: ({ shiftKey }: MouseEvent) =>
      shiftKey || store.pickMode ? store.toggleMulti(id, true) : store.selectLane(id),
  };
  return h("button", props, ...content);
}
