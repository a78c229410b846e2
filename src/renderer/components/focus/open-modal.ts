const MODAL = ":is([data-slot=dialog-content], [data-slot=sheet-content])";

/** Returns the topmost open dialog or sheet, if any. Nothing beneath it may handle keys. */
export const openModal = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>(`${MODAL}[data-open]`)].at(-1);

/** Whether a dialog or sheet has just closed, and is fading out. */
export const isModalFading = (): boolean => document.querySelector(`${MODAL}[data-closed]`) !== null;
