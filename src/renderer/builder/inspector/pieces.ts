import { t } from "#pattern/strings/lookup.ts";
import { PARAM_BY_KEY, type ParamMap, pieceIncluded } from "#pattern/template/params.ts";
import { sizedParams, wajabOf } from "#pattern/template/sizing.ts";
import { h, setText } from "#ui/builder/dom.ts";
import { type View, viewSection } from "#ui/builder/inspector/context.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import { PIECES } from "#ui/builder/store/pieces.ts";
import { note, stack } from "#ui/builder/widgets.ts";

const countIncluded = (params: ParamMap) => PIECES.filter(({ key }) => pieceIncluded(params, key)).length;

export const piecesSection = (view: View): HTMLElement =>
  viewSection(view, {
    id: "pieces",
    title: t("pieces.head"),
    open: false,
    summary: () => t("pieces.sum", { n: countIncluded(view.store.state.params), total: PIECES.length }),
    body: stack(note(t("pieces.help")), ...PIECES.map((piece) => pieceRow(view, piece))),
  });

function pieceRow({ inst, store, live }: View, { id, key }: (typeof PIECES)[number]): HTMLElement {
  const box = h("input", { type: "checkbox", onchange });
  const remark = h("small");

  function onchange(): void {
    const { params } = store.state;
    if (!box.checked && countIncluded(params) <= 1) {
      box.checked = true;
      inst.toast(t("pieces.last"));
      return;
    }
    store.setParams({ [key]: Number(box.checked), ...(id === "back" && box.checked && firstBackSizes(params)) }, true);
    inst.raf(() => inst.fit());
  }

  keepLive(live, () => {
    const { params } = store.state;
    box.checked = pieceIncluded(params, key);
    const drawsNothing = id === "daaman" && box.checked && Math.round(params.hemStyle ?? 1) === 0;
    setText(remark, drawsNothing ? t("pieces.hemNone") : "");
  });
  return h("label", { class: "row" }, box, t(`pieces.${id}`), remark);
}

/** A back whose sizes were never changed takes the size of the set. */
function firstBackSizes(params: ParamMap): ParamMap {
  const sizes = Object.entries(sizedParams(wajabOf(params))).filter(([key]) => key.startsWith("back"));
  const isUntouched = sizes.every(([key]) => [undefined, PARAM_BY_KEY.get(key)?.default].includes(params[key]));
  return isUntouched ? Object.fromEntries(sizes) : {};
}
