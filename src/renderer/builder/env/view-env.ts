export type KeyHandler = (event: KeyboardEvent) => void;

/** What the canvas view needs of its surroundings. An `Inst` is one, and releases all of it on disposal. */
export interface SheetViewEnv {
  readonly readOnly: boolean;
  keydown(handler: KeyHandler): void;
  keyup(handler: KeyHandler): void;
  modalOpen(): boolean;
  setTimeout(callback: () => void, ms?: number): number;
  clearTimeout(id: number | null | undefined): void;
  raf(callback: FrameRequestCallback): number;
  cancelRaf(id: number | null | undefined): void;
  observeResize(element: Element, callback: () => void): ResizeObserver;
}

export const MODAL_SELECTOR = "dialog[open]";

/** For a view outside any builder. Its key listeners stay for the life of the page. */
export const DOCUMENT_ENV: SheetViewEnv = {
  readOnly: false,
  keydown: (handler) => window.addEventListener("keydown", handler),
  keyup: (handler) => window.addEventListener("keyup", handler),
  modalOpen: () => document.querySelector(MODAL_SELECTOR) !== null,
  setTimeout: (callback, ms) => window.setTimeout(callback, ms),
  clearTimeout: (id) => window.clearTimeout(id ?? undefined),
  raf: (callback) => requestAnimationFrame(callback),
  cancelRaf: (id) => cancelAnimationFrame(id ?? 0),
  observeResize(element, callback) {
    const observer = new ResizeObserver(callback);
    observer.observe(element);
    return observer;
  },
};
