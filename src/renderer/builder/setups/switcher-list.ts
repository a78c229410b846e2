import { t } from "#pattern/strings/lookup.ts";
import { wajabOf } from "#pattern/template/sizing.ts";
import { STYLES } from "#pattern/template/styles.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { h, setTip } from "#ui/builder/dom.ts";
import { ico, ICONS } from "#ui/builder/icons.ts";
import { focusAndSelect, inlineEdit } from "#ui/builder/inline-edit.ts";
import { createMenu, type Menu } from "#ui/builder/panels/menu.ts";
import { fmtDate } from "#ui/builder/project/saved-designs.ts";
import { rowMenuItems } from "#ui/builder/setups/row-menu.ts";
import { MAX_NAME, MAX_TAG, type Setup } from "#ui/builder/setups/setup-record.ts";
import { keyOfSetup, type Row, type SwitcherHost } from "#ui/builder/setups/switcher-context.ts";
import { starterParams, styleLabel } from "#ui/builder/starter-styles.ts";
import { trim } from "#ui/builder/units.ts";
import { button, setChildren } from "#ui/builder/widgets.ts";

/** The switcher's rows: the saved setups that pass the search, then the starter styles. */
export class SwitcherList {
  readonly element: HTMLElement;
  rows: readonly Row[] = [];
  readonly #host: SwitcherHost;
  readonly #elements = new Map<string, HTMLElement>();
  #menus: Menu[] = [];

  constructor(host: SwitcherHost) {
    this.#host = host;
    const id = host.inst.uid("sw-list");
    this.element = h("div", { id, class: "sw-list", role: "listbox", "aria-label": t("set.title") });
  }

  draw(query: string, tag: string): void {
    const { inst, setups } = this.#host;
    const text = foldLettersForMatching(query);
    const own = setups.findSetups(query, tag).map((rec): Row => ({ ...rec, key: keyOfSetup(rec), rec }));
    const starters = STYLES.filter((style) => !tag && someContain([styleLabel(style)], text)).map((style): Row => ({
      key: `s:${style.id}`,
      name: styleLabel(style),
      params: starterParams(inst.store, style),
      style,
    }));
    // This also ends an edit in a row, which must happen before its field is removed.
    if (this.element.contains(inst.active())) this.#host.focusSearch();
    this.removeMenus();
    this.#elements.clear();
    this.rows = [...own, ...starters];
    const elements = this.rows.map((row, index) => this.#row(row, query === "" && index < 9 ? index + 1 : 0));
    const item = (title: string, detail = "") =>
      h("div", { class: "sw-heading", role: "presentation" }, h("b", null, title), h("small", null, detail));
    const nothing =
      setups.all.length === 0 && !query ? item(t("set.empty.t"), t("set.empty.x")) : item("", t("set.none"));
    setChildren(
      this.element,
      own.length === 0 && nothing,
      ...elements.slice(0, own.length),
      starters.length > 0 && item(t("set.starters"), t("set.starters.sub")),
      ...elements.slice(own.length),
    );
  }

  /** Marks the highlighted row and that of the current setup. Returns the former's element. */
  mark(activeKey: string | undefined): HTMLElement | undefined {
    const current = this.#host.setups.currentSetup();
    const state = current?.diff === "frames" ? "changed" : "in-use";
    for (const [key, element] of this.#elements) {
      element.setAttribute("aria-selected", String(key === activeKey));
      element.dataset.state = current && key === keyOfSetup(current.rec) ? state : "";
    }
    return this.#elements.get(activeKey ?? "");
  }

  removeMenus(): void {
    for (const menu of this.#menus) {
      menu.close();
      menu.menu.remove();
    }
    this.#menus = [];
  }

  #row(row: Row, number: number): HTMLElement {
    const host = this.#host;
    const { key, name, params, rec } = row;
    const thumb = host.thumbs.thumbFor(`sw:${key}`, params, { width: 88, height: 66 });
    const lastUsed = rec?.lastUsed && t("set.lastUsed", { when: fmtDate(rec.lastUsed) });
    const title = h(
      "div",
      { class: "sw-name" },
      h("b", { dir: "auto" }, name),
      rec && host.setups.isDefault(rec.id) && h("span", { class: "mark-chip" }, t("set.default")),
      rec?.locked && h("span", { role: "img", "aria-label": t("set.locked") }, ico(ICONS.lock, "ic ic-small")),
      h("span", { class: "mark-chip in-use" }, t("set.inUse")),
      h("span", { class: "mark-chip changed", title: t("set.changed") }, t("set.changedShort")),
    );
    const meta = h(
      "small",
      { class: "sw-meta" },
      h("span", null, host.actions.metaText(params)),
      rec?.tag && h("bdi", { class: "blank" }, rec.tag),
      rec?.uses && h("span", { title: lastUsed || undefined }, t("set.used", { n: rec.uses })),
    );
    const element: HTMLElement = h(
      "div",
      {
        id: host.inst.uid(`sw-row-${this.#elements.size}`),
        class: "sw-row",
        role: "option",
        // Not on pointer enter: a list that scrolls under a resting pointer would take the highlight away from the
        // keyboard.
        onpointermove: () => element.ariaSelected !== "true" && host.highlight(key, false),
        onclick: ({ target }) => target instanceof Element && !target.closest("button, input") && host.choose(row),
      },
      h("span", { class: "sw-number" }, number),
      h("span", { class: "sw-picture", role: "img", "aria-label": t("set.thumb", { name }) }, thumb),
      h("div", { class: "sw-text" }, title, meta),
      ...(rec ? this.#setupButtons(rec) : [button(t("set.makeMine"), () => this.#makeMine(row))]),
    );
    this.#elements.set(key, element);
    return element;
  }

  #setupButtons(rec: Setup): HTMLElement[] {
    const { inst, setups } = this.#host;
    const pin = button("", () => setups.patchSetup(rec.id, { pinned: !rec.pinned }), {
      class: "icon-btn",
      "aria-pressed": String(rec.pinned ?? false),
    });
    pin.append(ico(ICONS.star));
    setTip(pin, t(rec.pinned ? "set.unpin" : "set.pin"));
    const more = h("button", { type: "button", class: "icon-btn sw-more" }, ico(ICONS.more));
    setTip(more, t("set.menu", { name: rec.name }));
    const items = rowMenuItems(this.#host, rec, (kind) => this.#edit(rec, kind));
    this.#menus.push(createMenu(inst, more, items, "setups-menu"));
    return [pin, more];
  }

  #edit(rec: Setup, kind: "name" | "tag"): void {
    const { inst, setups } = this.#host;
    const line = this.#elements.get(keyOfSetup(rec))?.querySelector(kind === "name" ? ".sw-name" : ".sw-meta");
    if (!line) return;
    const value = rec[kind] ?? "";
    const tags = h(
      "datalist",
      { id: inst.uid("sw-tags") },
      ...setups.tagsOf().map((tag) => h("option", { value: tag })),
    );
    const props =
      kind === "name"
        ? { maxLength: MAX_NAME, "aria-label": t("set.nameLabel") }
        : { maxLength: MAX_TAG, "aria-label": t("set.tagLabel"), placeholder: t("set.tagPh"), list: tags.id };
    // Later, because the edit may be ending in the middle of a redraw.
    const field = inlineEdit({ value, ...props }, (text) =>
      queueMicrotask(() => {
        if (inst.active() === field) this.#host.focusSearch();
        form.replaceWith(line);
        if (text !== undefined && text !== value) void setups.patchSetup(rec.id, { [kind]: text });
      }),
    );
    const form = h("div", { class: "row name-row" }, field, tags);
    line.replaceWith(form);
    focusAndSelect(field);
  }

  async #makeMine({ name, params }: Row): Promise<void> {
    const { inst, setups } = this.#host;
    const ownName = setups.uniqueName(t("set.mineName", { name, w: trim(wajabOf(inst.store.state.params)) }));
    const saved = await setups.saveNew(ownName, params);
    if (!saved) inst.pToast(t("set.toast.full"));
    if (!saved || inst.disposed) return;
    setups.applySetup(saved.rec.id, { keep: false });
    inst.pToast(saved.ok ? t("set.toast.mine") : t("set.toast.sessionOnly", { name: saved.rec.name }));
    if (!this.element.isConnected) return;
    this.#host.reveal(saved.rec);
    this.#edit(saved.rec, "name");
  }
}
