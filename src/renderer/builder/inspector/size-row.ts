import { fromUnit, toUnit, unitStep } from "#pattern/export/units.ts";
import { ltr, t } from "#pattern/strings/lookup.ts";
import { paramText } from "#pattern/strings/template-texts.ts";
import { isLockedKey } from "#pattern/template/locks.ts";
import { type ParamDef, PARAMS } from "#pattern/template/params.ts";
import { maxPocketInset, POCKET_INSET, valueInForce } from "#pattern/template/pocket-inset.ts";
import { h, setText } from "#ui/builder/dom.ts";
import { lockIcon } from "#ui/builder/icons.ts";
import type { View } from "#ui/builder/inspector/context.ts";
import { keepLive } from "#ui/builder/panels/live-updates.ts";
import { numberField, numberLabel, onSlide } from "#ui/builder/panels/size-controls.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { trim, unitLabel } from "#ui/builder/units.ts";

const EPSILON = 1e-6;

/** A slider and a number field for one length or count. */
export function sizeRow(view: View, param: ParamDef): HTMLElement {
  const { inst, store, live } = view;
  if (store.readOnly) return sizeRowRO(view, param);
  const { unit } = store.state;
  const isCount = param.kind === "count";
  const shown = (value: number) => shownValue(store, param, value);
  const current = () => valueInForce(store.state.params, param.key);
  const largest = () => (param.key === POCKET_INSET ? maxPocketInset(store.state.params) : param.max);
  // The parameter's own maximum means "fully inside" for the inset, whatever the cap's height becomes.
  const put = (value: number, commit: boolean) =>
    store.setParam(param.key, value >= largest() - EPSILON ? param.max : value, commit);

  const [name, { hint }] = [nameOf(param), paramText(param)];
  const whyFixed = store.garment?.whyFixed(param.key);
  const locked = whyFixed !== undefined || isLockedKey(store.lockedIds, param.key);
  const title = whyFixed ?? (locked && t("lock.note"));
  const step = isCount ? 1 : param.step || 1;
  const slider = h("input", { type: "range", min: param.min, step, disabled: locked, title, "aria-label": name });
  // The largest inset may lie between two steps, where the slider cannot go.
  const slid = (value: number) =>
    param.key === POCKET_INSET && value + step > largest() + EPSILON ? largest() : value;
  onSlide(
    slider,
    (value) => put(slid(value), false),
    (value) => {
      put(slid(value), true);
      // The store sends no update for a value that a lock refuses, and the row may be older than the lock.
      slider.value = String(current());
    },
  );
  const field = numberField(inst, live, {
    props: {
      id: inst.uid(`p-${param.key}`),
      min: trim(shown(param.min), 3),
      step: isCount ? 1 : unitStep(unit),
      readOnly: locked,
      title,
    },
    isWhole: isCount,
    read: () => shown(current()),
    write: (typed) => put(isCount ? typed : Number(trim(fromUnit(typed, unit), 6)), true),
  });
  keepLive(live, () => {
    // Writing an unchanged value would lay out the slider again on every frame of a drag.
    const [end, value] = [String(largest()), String(current())];
    if (slider.max !== end) slider.max = end;
    if (slider.value !== value) slider.value = value;
    const max = trim(shown(largest()), 3);
    if (field.max !== max) field.max = max;
  });
  return h(
    "div",
    { class: locked ? "field size-row locked" : "field size-row", dataset: { param: param.key } },
    numberLabel(field, locked && lockIcon(false), name, hint && h("small", null, ` ${hint}`)),
    whyFixed && h("small", null, whyFixed),
    h("div", { class: "row" }, slider, field, h("span", { class: "unit" }, !isCount && unitLabel(unit))),
  );
}

function sizeRowRO({ store, live }: View, param: ParamDef): HTMLElement {
  const value = h("b");
  const suffix = param.kind === "count" ? "" : ` ${unitLabel(store.state.unit)}`;
  const shown = () => trim(shownValue(store, param, valueInForce(store.state.params, param.key)));
  keepLive(live, () => setText(value, ltr(shown()) + suffix));
  return h("div", { class: "row spread", dataset: { param: param.key } }, h("span", null, nameOf(param)), value);
}

/** The pocket and its flanks both have a gap between motifs: such names are given in full. */
function nameOf(param: ParamDef): string {
  const { group, name } = paramText(param);
  const namesakes = PARAMS.filter((other) => other.group === param.group && paramText(other).name === name);
  return namesakes.length > 1 && group ? t("param.full", { group, name }) : name;
}

const shownValue = (store: Store, { kind }: ParamDef, value: number): number =>
  kind === "count" ? Math.round(value) : toUnit(value, store.state.unit);
