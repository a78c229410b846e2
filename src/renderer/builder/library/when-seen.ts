const MARGIN = "300px 0px";

/** Puts work off until its element is in or near the visible part of a scrolling list. */
export class WhenSeen {
  readonly #pending = new Map<Element, () => void>();
  readonly #observer: IntersectionObserver;

  constructor(list: HTMLElement) {
    this.#observer = new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting } of entries) if (isIntersecting) this.#run(target);
      },
      { root: list, rootMargin: MARGIN },
    );
  }

  schedule(element: Element, work: () => void): void {
    this.#pending.set(element, work);
    this.#observer.observe(element);
  }

  cancelAll(): void {
    this.#pending.clear();
    this.#observer.disconnect();
  }

  #run(element: Element): void {
    const work = this.#pending.get(element);
    this.#pending.delete(element);
    this.#observer.unobserve(element);
    work?.();
  }
}
