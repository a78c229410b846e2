import { t } from "#pattern/strings/lookup.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";
import { h } from "#ui/builder/dom.ts";
import { ico, ICONS } from "#ui/builder/icons.ts";
import { frameName } from "#ui/builder/setups/actions.ts";
import { framesIn, patchFor, type Setup } from "#ui/builder/setups/setup-record.ts";
import { type Preview, StagePreview } from "#ui/builder/setups/stage-preview.ts";
import {
  keyOfSetup,
  type Row,
  type SetupsContext,
  type SwitcherHost,
  type SwitcherOptions,
} from "#ui/builder/setups/switcher-context.ts";
import { createFooter } from "#ui/builder/setups/switcher-footer.ts";
import { SwitcherList } from "#ui/builder/setups/switcher-list.ts";
import { styleDesc } from "#ui/builder/starter-styles.ts";
import { button, buttonRow, setChildren } from "#ui/builder/widgets.ts";

const MIN_HEIGHT = 480;

/** One opening of the switcher. The search, the filter and every edit end with it. */
export class SwitcherPanel {
  readonly mode: "apply" | "new";
  readonly #host: SwitcherHost;
  readonly #anchor: HTMLElement | undefined;
  readonly #controller: AbortController;
  readonly #preview: StagePreview;
  readonly #list: SwitcherList;
  readonly #footer: ReturnType<typeof createFooter>;
  readonly #search: HTMLInputElement;
  readonly #element: HTMLElement;
  readonly #sizeChoice = h("div", { class: "row" });
  readonly #banner = h("div");
  readonly #tags = h("div", { class: "chips" });
  readonly #detail = h("div", { class: "chips sw-detail" });
  #tag = "";
  #activeKey: string | undefined;

  constructor(context: SetupsContext, { mode = "apply", anchor, naming }: SwitcherOptions) {
    const { inst, setups } = context;
    this.mode = mode;
    this.#anchor = anchor;
    this.#controller = inst.child();
    this.#preview = new StagePreview(inst);
    this.#host = {
      ...context,
      highlight: (key, scroll) => this.#highlight(key, scroll),
      choose: (row) => this.#choose(row),
      close: (giveFocusBack) => this.close(giveFocusBack),
      focusSearch: () => this.#search.focus(),
      reveal: (setup) => this.#reveal(setup),
    };
    this.#list = new SwitcherList(this.#host);
    this.#footer = createFooter(this.#host);
    this.#search = this.#searchField();
    this.#element = inst.wrapper.appendChild(this.#build());
    this.#draw();
    this.#place();
    this.#listen();
    const current = setups.currentSetup();
    this.#highlight(current ? keyOfSetup(current.rec) : this.#list.rows[0]?.key, true);
    if (naming) this.#footer.startNaming();
    else this.#search.focus();
  }

  get isOpen(): boolean {
    return !this.#controller.signal.aborted;
  }

  close(giveFocusBack: boolean): void {
    if (!this.isOpen) return;
    const { inst } = this.#host;
    this.#controller.abort();
    this.#preview.hide();
    this.#list.removeMenus();
    this.#footer.removeMenu();
    if (giveFocusBack) this.#anchor?.focus();
    if (this.#element.contains(inst.active())) inst.wrapper.focus({ preventScroll: true });
    this.#element.remove();
  }

  #searchField(): HTMLInputElement {
    return h("input", {
      type: "search",
      role: "combobox",
      dir: "auto",
      autocomplete: "off",
      placeholder: t("set.search"),
      "aria-label": t("set.search"),
      "aria-expanded": "true",
      "aria-controls": this.#list.element.id,
      oninput: () => this.#filter(this.#tag),
    });
  }

  #build(): HTMLElement {
    const title = h("h3", null, t(this.mode === "new" ? "set.new.title" : "set.switcher"));
    const close = button("×", () => this.close(true), { class: "icon-btn", "aria-label": t("proj.close") });
    return h(
      "div",
      {
        class: "switcher",
        role: "dialog",
        tabIndex: -1,
        "aria-label": t("set.switcher"),
        onkeydown: (event) => this.#onKey(event),
      },
      h("div", { class: "row spread" }, title, close),
      h("div", { class: "row name-row" }, ico(ICONS.search), this.#search),
      this.#sizeChoice,
      this.#banner,
      this.#tags,
      this.#list.element,
      this.#detail,
      this.#footer.element,
    );
  }

  #listen(): void {
    const { inst, setups } = this.#host;
    const { signal } = this.#controller;
    const keepsOpen = (target: EventTarget) =>
      target === this.#element ||
      target === this.#anchor ||
      (target instanceof Element && target.matches(".menu, .proj-toast"));
    const onPress = (event: Event) => !event.composedPath().some(keepsOpen) && this.close(false);
    inst.on(document, "pointerdown", onPress, { capture: true, signal });
    inst.on(window, "resize", () => this.#place(), { signal });
    // A notice whose Undo was pressed gives the focus to the builder, where Escape would not close the panel.
    inst.on(inst.wrapper, "focus", () => this.#search.focus(), { signal });
    const onDesignChange = () => {
      this.#mark();
      this.#drawBanner();
    };
    for (const unsubscribe of [setups.subscribe(() => this.#draw()), inst.store.subscribe(onDesignChange)]) {
      signal.addEventListener("abort", unsubscribe, { once: true });
    }
  }

  #place(): void {
    const { inst } = this.#host;
    const box = (this.#anchor?.isConnected ? this.#anchor : inst.wrapper).getBoundingClientRect();
    const viewport = inst.viewport();
    const width = Math.min(460, viewport.width - 16);
    const left = Math.max(8, Math.min(viewport.width - width - 8, inst.rtl ? box.right - width : box.left));
    // The list needs room, however low the anchor stands.
    const top = Math.max(8, Math.min(box.bottom + 6, viewport.height - MIN_HEIGHT));
    const maxHeight = `${viewport.height - top - 12}px`;
    Object.assign(this.#element.style, { width: `${width}px`, left: `${left}px`, top: `${top}px`, maxHeight });
  }

  #draw(): void {
    if (!this.#host.setups.tagsOf().includes(this.#tag)) this.#tag = "";
    if (this.mode === "apply") this.#drawSizeChoice();
    this.#drawBanner();
    this.#drawTags();
    this.#list.draw(this.#search.value, this.#tag);
    // The preview follows a setup that was renamed or updated.
    this.#highlight(this.#activeKey, false);
    this.#footer.draw();
  }

  /** Fills one part of the panel. The focus goes to the search field when its control is replaced. */
  #fill(...[part, ...children]: Parameters<typeof setChildren>): void {
    if (part.contains(this.#host.inst.active())) this.#search.focus();
    setChildren(part, ...children);
  }

  #drawSizeChoice(): void {
    const { setups } = this.#host;
    const options = (["own", "keep"] as const).map((sizeMode) => {
      const checked = String(setups.prefs.sizeMode === sizeMode);
      const props = { class: null, role: "radio", title: t(`set.size.${sizeMode}Tip`), "aria-checked": checked };
      return button(t(`set.size.${sizeMode}`), () => setups.setPrefs({ sizeMode }), props);
    });
    const group = h("div", { class: "seg", role: "radiogroup", "aria-label": t("set.size") }, ...options);
    this.#fill(this.#sizeChoice, h("small", null, t("set.size")), group);
  }

  #drawBanner(): void {
    const { setups, actions } = this.#host;
    const rec = setups.currentSetup()?.rec;
    const banner = h(
      "div",
      { class: "note warn", role: "status" },
      rec ? t("set.unsaved.cur", { name: rec.name }) : t("set.unsaved.none"),
      buttonRow(
        rec && !rec.locked && button(t("set.updateNamed", { name: rec.name }), () => actions.updateWithUndo(rec)),
        button(t("set.saveAsNew"), this.#footer.startNaming, { class: "btn small primary" }),
      ),
    );
    this.#fill(this.#banner, this.mode === "apply" && setups.unsavedFrames() && banner);
  }

  #drawTags(): void {
    const tags = this.#host.setups.tagsOf();
    const chip = (tag: string) =>
      button(tag || t("set.tag.all"), () => this.#filter(tag), {
        class: "chip",
        "aria-pressed": String(tag === this.#tag),
      });
    this.#fill(this.#tags, ...(tags.length > 0 ? ["", ...tags].map(chip) : []));
  }

  #drawDetail(): void {
    const row = this.#activeRow();
    if (!row?.rec || this.mode === "new") {
      this.#fill(this.#detail, row?.style && h("small", null, styleDesc(row.style)));
      return;
    }
    const chips = framesIn(row.params).map((frameId) => {
      const frame = frameName(frameId);
      const showPart = () => this.#preview.schedule(this.#previewOf(row, frameId));
      const showWhole = () => this.isOpen && this.#preview.schedule(this.#previewOf(row));
      return button(frame, () => this.#host.actions.applyRec(row.rec, frameId), {
        class: "chip",
        title: t("set.onlyTip", { frame }),
        onpointerenter: showPart,
        onfocus: showPart,
        onpointerleave: showWhole,
        onblur: showWhole,
      });
    });
    this.#fill(this.#detail, h("small", null, t("set.only")), ...chips);
  }

  #filter(tag: string): void {
    this.#tag = tag;
    this.#drawTags();
    this.#list.draw(this.#search.value, tag);
    this.#highlight(this.#list.rows[0]?.key, true);
  }

  #reveal(setup: Setup): void {
    this.#search.value = "";
    this.#filter("");
    this.#highlight(keyOfSetup(setup), true);
  }

  #activeRow(): Row | undefined {
    return this.#list.rows.find(({ key }) => key === this.#activeKey);
  }

  #mark(): HTMLElement | undefined {
    const element = this.#list.mark(this.#activeKey);
    this.#search.setAttribute("aria-activedescendant", element?.id ?? "");
    return element;
  }

  #highlight(key: string | undefined, scroll: boolean): void {
    this.#activeKey = key;
    const element = this.#mark();
    this.#drawDetail();
    if (scroll) element?.scrollIntoView({ block: "nearest" });
    const row = this.#activeRow();
    this.#preview.schedule(row && this.#previewOf(row));
  }

  #previewOf({ name, params, rec }: Row, only?: string): Preview {
    const { inst, setups } = this.#host;
    const keep = this.mode === "apply" && rec !== undefined && setups.prefs.sizeMode === "keep";
    return {
      params: { ...inst.store.state.params, ...inst.store.unlockedPatch(patchFor(params, { keep, only })).patch },
      label: only ? t("set.partName", { frame: frameName(only), name }) : name,
      hint: t(`set.pv.${only ? "only" : this.mode}`),
    };
  }

  #choose({ rec, style }: Row): void {
    const { actions } = this.#host;
    this.close(false);
    if (this.mode === "new") void (rec ? actions.newDesignFrom(rec) : actions.newDesignFromStarter(style));
    else if (rec) actions.applyRec(rec);
    else actions.applyStarter(style);
  }

  #onKey(event: KeyboardEvent): void {
    const { target } = event;
    const key = foldDigitsToAscii(event.key);
    if (event.isComposing) return;
    if (key === "Escape") {
      event.preventDefault();
      event.stopPropagation();
      this.close(true);
      return;
    }
    // An arrow on a menu's button has just opened the menu.
    if (event.defaultPrevented) return;
    const { rows } = this.#list;
    const at = rows.findIndex((row) => row.key === this.#activeKey);
    const isIdle = target === this.#search && this.#search.value === "";
    const moves: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, ...(isIdle && { Home: 0, End: -1 }) };
    const next = rows.at((moves[key] ?? 0) % rows.length);
    const numbered = isIdle && /^[1-9]$/.test(key) ? rows[Number(key) - 1] : undefined;
    const chosen = key === "Enter" && !(target instanceof HTMLButtonElement) ? rows[at] : numbered;
    if (key in moves && next) this.#highlight(next.key, true);
    else if (chosen) this.#choose(chosen);
    else return;
    event.preventDefault();
  }
}
