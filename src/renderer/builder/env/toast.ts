import { type Child, h } from "#ui/builder/dom.ts";
import type { Lifetime } from "#ui/builder/env/lifetime.ts";

export interface ToastAction {
  readonly label: string;
  readonly run: () => void;
}

export interface NoticeOptions {
  readonly action?: ToastAction;
  /** Stays until it is closed. */
  readonly sticky?: boolean;
  readonly ms?: number;
  /** Its action takes back the last step. The notice goes with the next one, which would be taken back instead. */
  readonly undoesStep?: boolean;
}

/** A status region that shows one message at a time. Its element is created on first use. */
export class Toast {
  readonly #lifetime: Lifetime;
  readonly #create: () => HTMLElement;
  #element: HTMLElement | undefined;
  #timer: number | undefined;

  constructor(lifetime: Lifetime, create: () => HTMLElement) {
    this.#lifetime = lifetime;
    this.#create = create;
  }

  /** Without `ms` it stays. Given a `parent`, it moves there. */
  show(content: readonly Child[], ms: number | undefined, parent?: HTMLElement): void {
    const element = (this.#element ??= this.#create());
    this.#releaseFocus();
    if (parent && element.parentNode !== parent) parent.append(element);
    element.hidden = false;
    element.replaceChildren(...h("div", null, ...content).childNodes);
    this.#lifetime.clearTimeout(this.#timer);
    if (ms !== undefined) this.#timer = this.#lifetime.setTimeout(() => this.hide(), ms);
  }

  hide(): void {
    this.#lifetime.clearTimeout(this.#timer);
    this.#releaseFocus();
    if (this.#element) this.#element.hidden = true;
  }

  button({ label, run }: ToastAction): HTMLButtonElement {
    const onclick = () => {
      this.hide();
      run();
    };
    return h("button", { type: "button", class: "btn small", onclick }, label);
  }

  /** If the focused button were removed, the focus would fall to the page, where the builder receives no keys. */
  #releaseFocus(): void {
    if (this.#element?.matches(":focus-within")) this.#element.parentElement?.focus({ preventScroll: true });
  }
}
