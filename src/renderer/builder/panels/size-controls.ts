import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";
import { h, type Props } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { keepLive, type LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { trim } from "#ui/builder/units.ts";

/* The number field and the slider of a size. */

interface NumberField {
  readonly props: Props;
  readonly read: () => number;
  readonly write: (typed: number) => void;
}

/**
 * Follows the store except while it has the focus. After a change it shows what the store made of the number, and after
 * Escape what it was before.
 */
export function numberField(inst: Inst, live: LiveUpdates, { props, read, write }: NumberField): HTMLInputElement {
  const input = h("input", { type: "number", dir: "ltr", ...props });
  const show = () => (input.value = trim(read()));
  input.addEventListener("change", () => {
    const typed = Number.parseFloat(input.value);
    if (Number.isFinite(typed)) write(typed);
    show();
  });
  input.addEventListener("beforeinput", acceptPersianDigits);
  input.addEventListener("blur", show);
  input.addEventListener("keydown", ({ key }) => {
    if (key === "Enter") inst.wrapper.focus({ preventScroll: true });
    if (key === "Escape") show();
  });
  keepLive(live, () => inst.active() !== input && show());
  return input;
}

/** A number field silently drops the digits of a Persian or Urdu keyboard. */
function acceptPersianDigits(event: InputEvent): void {
  const folded = foldDecimalToAscii(event.data ?? "");
  if (!event.data || folded === event.data) return;
  event.preventDefault();
  // Nothing else can write at the caret of a number field.
  document.execCommand("insertText", false, folded);
}

/** A slider released where it started fires no "change", although its steps have rewritten every size. */
export function onSlide(
  slider: HTMLInputElement,
  step: (value: number) => void,
  commit: (value: number) => void,
): void {
  let isSliding = false;
  const release = () => {
    if (!isSliding) return;
    isSliding = false;
    commit(Number(slider.value));
  };
  slider.addEventListener("input", () => {
    isSliding = true;
    step(Number(slider.value));
  });
  for (const type of ["change", "pointerup", "pointercancel", "blur"]) slider.addEventListener(type, release);
}
