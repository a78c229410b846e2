import { t } from "#pattern/strings/lookup.ts";
import { readNumber } from "#shared/utils/typed-number.ts";
import { h, type Props } from "#ui/builder/dom.ts";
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
  input.addEventListener("change", () => {
    const { country } = inst.init;
    const kind = isWhole ? "quantity" : "measurement";
    const reading = readNumber(input.value, { kind, country, ...(isWhole && { decimals: 0 }) });
    if (reading.kind === "value") write(reading.value);
    if (reading.kind !== "refused") {
      show();
      return;
    }
    input.setAttribute("aria-invalid", "true");
    refusal.textContent = isWhole ? t("size.typeWhole") : t("size.typeLike", { example: "12.5" });
    input.closest(".row")?.after(refusal);
  });
  input.addEventListener("blur", () => isRefused() || show());
  input.addEventListener("keydown", (event) => {
    const { key } = event;
    if (key === "Enter") inst.wrapper.focus({ preventScroll: true });
    if (key === "Escape") show();
    if (input.readOnly || (key !== "ArrowUp" && key !== "ArrowDown")) return;
    event.preventDefault();
    const stepped = read() + Number(input.step || 1) * (key === "ArrowUp" ? 1 : -1);
    write(Math.min(Number(input.max || Infinity), Math.max(Number(input.min || 0), stepped)));
    show();
  });
  keepLive(live, () => inst.active() !== input && !isRefused() && show());
  return input;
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
