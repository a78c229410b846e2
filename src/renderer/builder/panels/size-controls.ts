import { t } from "#pattern/strings/lookup.ts";
import { readNumber } from "#shared/utils/typed-number.ts";
import { type Child, h, type Props } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { keepLive, type LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { trim } from "#ui/builder/units.ts";

/* The number field and the slider of a size. */

interface NumberField {
  /** `min`, `max` and `step` limit the arrow keys; the store limits what is typed. */
  readonly props: Props;
  readonly isWhole?: boolean;
  readonly read: () => number;
  readonly write: (typed: number) => void;
}

/**
 * Follows the store except while it has the focus. After a change it shows what the store made of the number, and after
 * Escape what it was before. A text that cannot be read stays, is marked, and changes nothing.
 */
export function numberField(inst: Inst, live: LiveUpdates, field: NumberField): HTMLInputElement {
  const { props, isWhole = false, read, write } = field;
  const input = h("input", { type: "text", inputMode: "decimal", autocomplete: "off", dir: "ltr", ...props });
  const refusal = h("p", { class: "note warn", role: "alert" });
  const show = () => {
    input.value = trim(read());
    input.removeAttribute("aria-invalid");
    refusal.remove();
  };
  const isRefused = () => refusal.isConnected;
  const limit = (name: "min" | "max", otherwise: number) => Number(input[name] || otherwise);
  /** Returns the number that is to be changed: as typed, else as stored, which may have more decimals than are shown. */
  const entered = (): number | undefined => {
    if (input.value === trim(read())) return read();
    const { country } = inst.init;
    const kind = isWhole ? "quantity" : "measurement";
    const isSigned = limit("min", 0) < 0;
    const reading = readNumber(input.value, { kind, country, isSigned, ...(isWhole && { decimals: 0 }) });
    if (reading.kind !== "refused") return reading.kind === "empty" ? read() : reading.value;
    input.setAttribute("aria-invalid", "true");
    refusal.textContent = isWhole ? t("size.typeWhole") : t("size.typeLike", { example: "12.5" });
    input.closest(".row")?.after(refusal);
    return undefined;
  };
  const put = (number: number | undefined) => {
    if (number === undefined) return;
    if (number !== read()) write(number);
    show();
  };
  input.addEventListener("change", () => put(entered()));
  input.addEventListener("blur", () => isRefused() || show());
  input.addEventListener("keydown", (event) => {
    const { key } = event;
    if (key === "Enter") inst.wrapper.focus({ preventScroll: true });
    if (key === "Escape") show();
    if (input.readOnly || (key !== "ArrowUp" && key !== "ArrowDown")) return;
    event.preventDefault();
    const from = entered();
    if (from === undefined) return;
    const stepped = from + Number(input.step || 1) * (key === "ArrowUp" ? 1 : -1);
    put(Math.min(limit("max", Infinity), Math.max(limit("min", 0), stepped)));
  });
  keepLive(live, () => inst.active() !== input && !isRefused() && show());
  return input;
}

/** A click on it selects the number, so that typing replaces it. */
export const numberLabel = (field: HTMLInputElement, ...name: readonly Child[]): HTMLElement =>
  h("label", { htmlFor: field.id, onclick: () => field.select() }, ...name);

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
