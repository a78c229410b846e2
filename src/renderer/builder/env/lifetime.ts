/*
 * Ties listeners, timers, frames, resize observers and object URLs to one abort signal, so that a
 * single call releases them. Listeners hang on the signal itself; the rest is recorded in private
 * collections, which the matching release methods and `dispose()` empty. The aborted signal also
 * marks the end of the lifetime: after it, timers and frames are refused, and URLs and clean-ups
 * are released as soon as they are handed in.
 */
import { logWarning } from "#ui/builder/log.ts";

type Events = HTMLElementEventMap & DocumentEventMap & WindowEventMap;

/** Listeners, timers, animation frames, observers and object URLs that are all released together. */
export class Lifetime {
  readonly #abort = new AbortController();
  readonly #timers = new Set<number>();
  readonly #frames = new Set<number>();
  readonly #urls = new Set<string>();
  readonly #cleanups: (() => void)[] = [];

  get signal(): AbortSignal {
    return this.#abort.signal;
  }

  get disposed(): boolean {
    return this.signal.aborted;
  }

  /** For a temporary listener, pass the signal of a `child()`. */
  on<Type extends keyof Events>(
    target: EventTarget,
    type: Type,
    listener: (event: Events[Type]) => void,
    options: boolean | AddEventListenerOptions = {},
  ): void {
    const given = typeof options === "boolean" ? { capture: options } : options;
    // A signal in the options replaces this one, so `dispose()` reaches such a listener only if
    // that signal follows the lifetime, as a child's does.
    target.addEventListener(type, listener as EventListener, { ...given, signal: given.signal ?? this.signal });
  }

  /** Returns a controller that is aborted on disposal at the latest. */
  child(): AbortController {
    const child = new AbortController();
    if (this.disposed) child.abort();
    else this.signal.addEventListener("abort", () => child.abort(), { signal: child.signal });
    return child;
  }

  setTimeout(callback: () => void, ms = 0): number {
    // 0 is never a real id, and `clearTimeout` ignores it.
    if (this.disposed) return 0;
    const id = window.setTimeout(() => {
      // The id leaves the set before the callback runs, so the set holds pending timers only.
      if (this.#timers.delete(id)) callback();
    }, ms);
    this.#timers.add(id);
    return id;
  }

  clearTimeout(id: number | null | undefined): void {
    if (id && this.#timers.delete(id)) window.clearTimeout(id);
  }

  raf(callback: FrameRequestCallback): number {
    if (this.disposed) return 0;
    const id = requestAnimationFrame((time) => {
      if (this.#frames.delete(id)) callback(time);
    });
    this.#frames.add(id);
    return id;
  }

  cancelRaf(id: number | null | undefined): void {
    if (id && this.#frames.delete(id)) cancelAnimationFrame(id);
  }

  observeResize(element: Element, callback: () => void): ResizeObserver {
    const observer = new ResizeObserver(() => {
      if (!this.disposed) callback();
    });
    observer.observe(element);
    this.onDispose(() => observer.disconnect());
    return observer;
  }

  objectUrl(blob: Blob): string {
    const url = URL.createObjectURL(blob);
    // The caller still gets a string, but it no longer loads anything.
    if (this.disposed) URL.revokeObjectURL(url);
    else this.#urls.add(url);
    return url;
  }

  revokeUrl(url: string): void {
    if (this.#urls.delete(url)) URL.revokeObjectURL(url);
  }

  /**
   * Clean-ups run in reverse order. One registered after disposal, by a feature that was still loading, runs at once.
   */
  onDispose(cleanup: () => void): void {
    if (this.disposed) runCleanup(cleanup);
    else this.#cleanups.push(cleanup);
  }

  dispose(): void {
    if (this.disposed) return;
    // Aborting comes first: a clean-up that calls `dispose()` again returns at once, and one that
    // registers another has it run immediately.
    this.#abort.abort();
    // A Set may lose the current entry while it is iterated.
    for (const id of this.#timers) this.clearTimeout(id);
    for (const id of this.#frames) this.cancelRaf(id);
    for (const url of this.#urls) this.revokeUrl(url);
    for (const cleanup of this.#cleanups.splice(0).reverse()) runCleanup(cleanup);
  }
}

/**
 * A clean-up that throws is logged, so the remaining ones still run.
 */
function runCleanup(cleanup: () => void): void {
  try {
    cleanup();
  } catch (error) {
    logWarning("dispose", error);
  }
}
