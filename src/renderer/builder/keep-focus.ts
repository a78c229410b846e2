import type { Inst } from "#ui/builder/env/inst.ts";

/**
 * Runs a rebuild of `area`, then gives the focus to the control that took the focused one's place: the one at the same
 * position in the same section.
 */
export function keepingFocus(inst: Inst, area: HTMLElement, rebuild: () => void): void {
  const active = inst.active();
  if (!active || !area.contains(active)) {
    rebuild();
    return;
  }
  const sectionOf = (control: Element) => control.closest<HTMLElement>("[data-sec]")?.dataset.sec;
  const section = sectionOf(active);
  const controls = () =>
    [...area.querySelectorAll<HTMLElement>("button, input, summary")].filter((other) => sectionOf(other) === section);
  const before = controls();
  rebuild();
  const after = controls();
  const sameKind = after.filter(({ className }) => className === active.className);
  // With more or fewer controls, that place may now hold one that must not be pressed by accident.
  const successor =
    after.length === before.length
      ? after[before.findIndex((control) => control === active)]
      : (after.find(({ textContent }) => textContent === active.textContent) ??
        (sameKind.length === 1 ? sameKind[0] : undefined));
  successor?.focus({ preventScroll: true });
  if (!inst.wrapper.contains(inst.active())) inst.wrapper.focus({ preventScroll: true });
}
