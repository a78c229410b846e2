const CONTROLS = "a[href], button, input, select, textarea, summary, [tabindex]";

/** Whether Tab reaches the control, now or once it is enabled again. */
const isTabbable = (control: HTMLElement): boolean => control.tabIndex >= 0 && control.checkVisibility();

export const controlsIn = (place: HTMLElement): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>(CONTROLS)].filter(isTabbable);
