import { expandAtoms } from "#pattern/design/link-groups.ts";
import { t } from "#pattern/strings/lookup.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import { type Child, h } from "#ui/builder/dom.ts";
import { tileThumb, type View } from "#ui/builder/inspector/context.ts";
import { banner, button, buttonRow, group, linkButton, note, stack } from "#ui/builder/widgets.ts";

export function viewMulti(view: View): Child[] {
  const { store } = view;
  return [
    h(
      "header",
      { class: "insp-head stack" },
      h(
        "nav",
        { class: "crumb" },
        linkButton(t("insp.wholeSet"), () => store.clearSelection()),
      ),
      h("h2", null, t("link.sel", { n: store.multi.length })),
      pickPanel(view),
    ),
  ];
}

/** The items gathered to be linked, and the ways to link them. */
export function pickPanel(view: View): HTMLElement {
  const { store } = view;
  const picked = store.multi.flatMap((id) => store.item(id) ?? []);
  const check = picked.length < 2 ? "few" : store.linkCheck();
  const chips = picked.map(({ id, label }, index) =>
    h(
      "button",
      {
        type: "button",
        class: "chip",
        title: t("link.remove"),
        // The second click of a double click would take off the next one, which is here by then.
        onclick: ({ detail: clicks }) => clicks < 2 && store.toggleMulti(id, true),
      },
      h("span", { class: "number" }, index + 1),
      `${label} ×`,
    ),
  );
  const done = button(t("link.pickDone"), () => store.endPick());
  return stack(
    store.pickMode && banner(t("link.pick"), t("link.pickHelp"), done),
    note(t(check === "same" || check === "few" ? `link.${check}` : "link.selNote")),
    h("div", { class: "chips" }, ...chips),
    (check === "ok" && tileChoice(view)) || linkButtons(view, check === "ok"),
  );
}

/** There is no panel unless there are options to choose between. */
function tileChoice(view: View): HTMLElement | undefined {
  const ids = view.store.pickedTiles();
  const tiles = ids.flatMap((id) => view.store.tile(id) ?? []);
  if (ids.length < 2 || tiles.length === 0) return undefined;
  const chips = tiles.map((tile) =>
    h(
      "button",
      { type: "button", class: "chip", onclick: () => doLink(view, tile.id) },
      tileThumb(tile, 70, 18),
      h("bdi", null, tileName(tile)),
    ),
  );
  return group(t("link.which"), h("div", { class: "chips" }, ...chips));
}

const linkButtons = (view: View, canLink: boolean) =>
  buttonRow(
    button(t("link.btn"), () => doLink(view), {
      class: "btn small primary",
      title: t("link.selNote"),
      disabled: !canLink,
    }),
    button(t("common.cancel"), () => view.store.clearSelection()),
  );

function doLink({ inst, store }: View, tileId?: string): void {
  const n = expandAtoms(store.items, store.multi).length;
  const verdict = store.linkPicked(tileId);
  inst.toast(verdict === "ok" ? t("link.done", { n }) : t(`link.${verdict}`));
}
