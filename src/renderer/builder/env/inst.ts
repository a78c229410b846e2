import { getLang, type Lang, onLangChange, t } from "#pattern/strings/lookup.ts";
import type { CountryCode } from "#shared/constants/country-code.ts";
import { h, type Props } from "#ui/builder/dom.ts";
import type { Chrome } from "#ui/builder/env/chrome.ts";
import { type OpenDialog, showDialog } from "#ui/builder/env/dialog.ts";
import { Lifetime } from "#ui/builder/env/lifetime.ts";
import type { DocStore, LocalStore, Persistence } from "#ui/builder/env/persistence.ts";
import { type NoticeOptions, Toast, type ToastAction } from "#ui/builder/env/toast.ts";
import { type KeyHandler, MODAL_SELECTOR, type SheetViewEnv } from "#ui/builder/env/view-env.ts";
import type { Store } from "#ui/builder/store/store.ts";
import type { Tracer } from "#ui/builder/uploads/user-tile.ts";

type FileData = string | Blob | Uint8Array | ArrayBuffer;

export interface InstInit {
  readonly readOnly: boolean;
  readonly chrome: Chrome;
  readonly persistence?: Persistence;
  /** Without one, the user cannot add pictures. */
  readonly tracer?: Tracer;
  /** "global" also handles keys while nothing on the page has the focus. */
  readonly keyboard: "scoped" | "global";
  /** The shop's, which decides what number a typed size is. */
  readonly country?: CountryCode | undefined;
  /** Whether orders state the size of the whole set, which then decides that of every piece. */
  readonly isSizeAsked?: (() => boolean) | undefined;
  /** The host gave the design, so none is restored or saved automatically. */
  readonly hostState: boolean;
  /** Takes over every toast. */
  readonly onNotify?: (message: string, options: NoticeOptions) => void;
  /** Called with a text that is no size when its box goes away. */
  readonly onUnreadSize?: (text: string) => void;
  /** Called with every finished file. If it returns `true` the host has taken the file; otherwise it is downloaded. */
  readonly onExport?: (kind: string, data: string | Uint8Array, fileName: string) => unknown;
}

const TOAST_MS = { plain: 3600, withAction: 7000 };
const NOTICE_MS = { plain: 4500, withAction: 9000 };
const DOWNLOAD_MS = 4000;

let instancesOnPage = 0;

/** One builder's access to the page. Everything started through it is stopped by `dispose`. */
export class Inst extends Lifetime implements SheetViewEnv {
  readonly wrapper: HTMLElement;
  readonly init: InstInit;
  readonly store: Store;
  readonly base = `tp${++instancesOnPage}`;
  /** The design being worked on, for the project features. */
  readonly session = { name: "" };
  /** Slots that features fill for one another. */
  readonly hooks: { newDesign?: () => void } = {};
  /** Fits the sheet into the view, once there is a view. */
  fit: () => void = () => {};

  readonly #keydownHandlers: KeyHandler[] = [];
  readonly #keyupHandlers: KeyHandler[] = [];
  readonly #dialogs = new Map<string, OpenDialog>();
  readonly #toast = new Toast(this, () => this.mk("div", { class: "toast", role: "status" }));
  readonly #notice = new Toast(this, () => this.mk("div", { class: "proj-toast", role: "status" }));
  /** The step that the notice offers to take back. */
  #noticedStep: number | undefined;

  constructor(wrapper: HTMLElement, init: InstInit, store: Store) {
    super();
    this.wrapper = wrapper;
    this.init = init;
    this.store = store;
    this.#listenToKeys("keydown", this.#keydownHandlers);
    this.#listenToKeys("keyup", this.#keyupHandlers);
    this.onDispose(
      store.subscribe(() => {
        if (this.#noticedStep !== undefined && this.#noticedStep !== store.step) this.hideToast();
      }),
    );
  }

  get readOnly(): boolean {
    return this.init.readOnly;
  }

  get chrome(): Chrome {
    return this.init.chrome;
  }

  get local(): LocalStore | undefined {
    return this.init.persistence?.local;
  }

  get docs(): DocStore | undefined {
    return this.init.persistence?.docs;
  }

  get rtl(): boolean {
    return this.wrapper.dir === "rtl";
  }

  get lang(): Lang {
    return getLang();
  }

  q(selector: string): HTMLElement | null {
    return this.wrapper.querySelector(selector);
  }

  qa(selector: string): HTMLElement[] {
    return [...this.wrapper.querySelectorAll<HTMLElement>(selector)];
  }

  modalOpen(): boolean {
    return this.q(MODAL_SELECTOR) !== null;
  }

  /** The focused element. For one inside a shadow root, `document.activeElement` is only the root's host. */
  active(): Element | null {
    return (this.wrapper.getRootNode() as Partial<DocumentOrShadowRoot>).activeElement ?? null;
  }

  uid(id: string): string {
    return `${this.base}-${id}`;
  }

  width(): number {
    return this.wrapper.clientWidth || window.innerWidth;
  }

  viewport(): { readonly width: number; readonly height: number } {
    return { width: document.documentElement.clientWidth, height: document.documentElement.clientHeight };
  }

  /** Creates an element in the wrapper, hidden unless `props` say otherwise. */
  mk<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, props?: Props): HTMLElementTagNameMap[Tag] {
    return this.wrapper.appendChild(h(tag, { hidden: true, ...props }));
  }

  /** Handlers run in the order in which they were registered. */
  keydown(handler: KeyHandler): void {
    this.#keydownHandlers.push(handler);
  }

  keyup(handler: KeyHandler): void {
    this.#keyupHandlers.push(handler);
  }

  dispatchKey(event: KeyboardEvent): void {
    runAll(this.#keydownHandlers, event);
  }

  onLang(listener: (lang: Lang) => void): void {
    this.onDispose(onLangChange(listener));
  }

  /** Shows the outcome of an action. */
  readonly toast = (message: string, action?: ToastAction): void => {
    if (this.disposed) return;
    if (this.init.onNotify) this.init.onNotify(message, { action });
    else if (action) this.#toast.show([message, " ", this.#toast.button(action)], TOAST_MS.withAction);
    else this.#toast.show([message], TOAST_MS.plain);
  };

  /** Shows a notice that has a close button. */
  readonly pToast = (message: string, options: NoticeOptions = {}): void => {
    if (this.disposed) return;
    if (this.init.onNotify) {
      this.init.onNotify(message, options);
      return;
    }
    this.#noticedStep = options.undoesStep ? this.store.step : undefined;
    const { action, sticky, ms = action ? NOTICE_MS.withAction : NOTICE_MS.plain } = options;
    const close = { type: "button", class: "icon-btn", "aria-label": t("proj.close"), onclick: () => this.hideToast() };
    const content = [h("span", null, message), action && this.#notice.button(action), h("button", close, "×")];
    // Behind a modal dialog it could be neither read nor pressed.
    this.#notice.show(content, sticky ? undefined : ms, this.qa("dialog[open]").at(-1) ?? this.wrapper);
  };

  hideToast(): void {
    this.#noticedStep = undefined;
    this.#notice.hide();
  }

  /** Replaces an open dialog of the same name. */
  openDialog(name: string, title: string, className = ""): OpenDialog {
    this.closeDialog(name);
    const opened = showDialog(this.wrapper, this.child(), { id: this.uid(name), name, title, className });
    this.#dialogs.set(name, opened);
    opened.closed.addEventListener("abort", () => this.#dialogs.delete(name), { once: true });
    return opened;
  }

  /** Returns whether such a dialog was open. */
  closeDialog(name: string): boolean {
    const open = this.#dialogs.get(name);
    open?.close();
    return open !== undefined;
  }

  confirm(message: string): Promise<boolean> {
    if (this.disposed) return Promise.resolve(false);
    const { body, close, closed } = this.openDialog("confirm", message, "narrow");
    return new Promise((resolve) => {
      const accept = () => {
        resolve(true);
        close();
      };
      const ok = h("button", { type: "button", class: "btn primary danger", onclick: accept }, t("common.ok"));
      const cancel = h("button", { type: "button", class: "btn", onclick: close }, t("common.cancel"));
      closed.addEventListener("abort", () => resolve(false), { once: true });
      body.append(h("div", { class: "btn-row" }, ok, cancel));
      ok.focus();
    });
  }

  /** Offers a finished file to the host, and downloads it when the host does not take it. */
  async deliver(kind: string, data: FileData, fileName: string, mime: string): Promise<void> {
    if (this.init.onExport?.(kind, await plainData(data), fileName) === true) return;
    if (this.disposed) return;
    const url = this.objectUrl(data instanceof Blob ? data : new Blob([data as BlobPart], { type: mime }));
    const link = this.mk("a", { href: url, download: fileName });
    link.click();
    link.remove();
    this.setTimeout(() => this.revokeUrl(url), DOWNLOAD_MS);
  }

  pickFile(accept: string, receive: (file: File) => void): void {
    const onchange = () => {
      const file = input.files?.[0];
      input.remove();
      if (file && !this.disposed) receive(file);
    };
    const input: HTMLInputElement = this.mk("input", {
      type: "file",
      accept,
      onchange,
      oncancel: () => input.remove(),
    });
    input.click();
  }

  override dispose(): void {
    super.dispose();
    this.#keydownHandlers.length = 0;
    this.#keyupHandlers.length = 0;
  }

  #listenToKeys(type: "keydown" | "keyup", handlers: readonly KeyHandler[]): void {
    this.on(this.wrapper, type, (event) => runAll(handlers, event));
    if (this.init.keyboard !== "global") return;
    this.on(document, type, (event) => {
      const { target } = event;
      if (!target || target === document.body || target === document.documentElement) runAll(handlers, event);
    });
  }
}

export async function plainData(data: FileData): Promise<string | Uint8Array> {
  if (typeof data === "string" || data instanceof Uint8Array) return data;
  return new Uint8Array(data instanceof Blob ? await data.arrayBuffer() : data);
}

/** Iterates over a copy, because a handler may register another. */
function runAll(handlers: readonly KeyHandler[], event: KeyboardEvent): void {
  for (const handler of Array.from(handlers)) handler(event);
}
