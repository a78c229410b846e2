import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { t } from "#pattern/strings/lookup.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import { type Child, h, setText } from "#ui/builder/dom.ts";
import { fillSummary } from "#ui/builder/fill-summary.ts";
import { tileThumb, type View, viewSection } from "#ui/builder/inspector/context.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { button, buttonRow, linkButton, note, stack } from "#ui/builder/widgets.ts";

/** One lane, stamp or fill area. */
export function viewLane(view: View, item: SheetItem): Child[] {
  const { store, live } = view;
  const frame = store.frameOf(item);
  const tile = store.tile(store.effective(item));
  const isArea = store.fillOf(item.id) !== null;
  const summary = note("");
  keepLive(live, () => {
    const fill = store.fillOf(item.id);
    if (fill) setText(summary, fillSummary(fill, tile));
  });
  const head = h(
    "header",
    { class: "insp-head stack" },
    h(
      "nav",
      { class: "crumb" },
      linkButton(t("insp.wholeSet"), () => store.clearSelection()),
      frame && "/",
      frame && linkButton(frame.label, () => store.selectFrame(frame.id)),
    ),
    h("h2", null, item.label),
    isArea && summary,
    h("div", { class: "strip-display" }, tileThumb(tile, 280, isArea ? 64 : 44)),
    h("b", null, tile ? h("bdi", null, tileName(tile)) : t(isArea ? "insp.noMotifYet" : "insp.noStripYet")),
    !tile && !store.readOnly && h("small", null, t(isArea ? "insp.dragMotif" : "insp.dragStrip")),
  );
  return [head, !store.readOnly && linkSection(view, item, isArea)];
}

function linkSection(view: View, item: SheetItem, isArea: boolean): HTMLElement {
  const { store } = view;
  const { id } = item;
  const twins = store.atom(id).map((twin) => twin.id);
  const unlinked = store.isUnlinked(id);
  const others = unlinked ? [] : store.linkedOthers(id).filter((other) => !twins.includes(other.id));
  const chips = others.map((other) => button(other.label, () => store.selectLane(other.id), { class: "chip" }));
  const linkedTitle = others.length > 0 ? t("insp.linkedWith", { n: others.length }) : t("insp.notLinked");
  const body = stack(
    note(t(noteKey(store, id, isArea))),
    twins.length > 1 && note(t("link.noteMirror")),
    chips.length > 0 && h("div", { class: "chips" }, ...chips),
    buttonRow(
      unlinked && button(t("insp.relink"), () => store.relink(id)),
      others.length > 0 && button(t(isArea ? "insp.unlinkArea" : "insp.unlinkLane"), () => store.unlink(id)),
      button(t("link.with"), () => store.startPick(id), { title: t("link.withTip") }),
      !unlinked &&
        store.hasOwnLinks(id) &&
        button(t("link.backDefault"), () => store.relink(id), { title: t("link.backDefaultTip") }),
      store.tile(store.effective(item)) && button(t("common.clear"), () => store.assign(id, null)),
    ),
  );
  return viewSection(view, { id: "lane.link", title: unlinked ? t("insp.unlinked") : linkedTitle, open: true, body });
}

function noteKey(store: Store, id: string, isArea: boolean): string {
  if (store.isUnlinked(id)) return "insp.noteUnlinked";
  if (store.inCustomGroup(id)) return "link.noteMine";
  return isArea ? "insp.noteLinkedFill" : "insp.noteLinkedLane";
}
