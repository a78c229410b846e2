/*
 * Builds small DOM elements out of `h` with fixed classes, so that callers pass only texts,
 * handlers and children. The builders return an element for the caller to insert. Only
 * `setChildren` changes an element that is passed to it.
 */
import { t } from "#pattern/strings/lookup.ts";
import { type Child, h, type Props } from "#ui/builder/dom.ts";

/** A small button, unless `props` give it another class. */
export const button = (label: string, onclick: (event: MouseEvent) => unknown, props?: Props): HTMLButtonElement =>
  h("button", { type: "button", class: "btn small", onclick, ...props }, label);

/**
 * `button` spreads `props` last, so this class replaces `btn small` instead of joining it.
 */
export const linkButton = (label: string, onclick: () => unknown): HTMLButtonElement =>
  button(label, onclick, { class: "link-btn" });

export const note = (text: string): HTMLElement => h("p", { class: "note" }, text);

export const stack = (...children: readonly Child[]): HTMLElement => h("div", { class: "stack" }, ...children);

/**
 * Carries the `stack` class as well, so the title and the children are laid out as in `stack`.
 */
export const group = (title: string, ...children: readonly Child[]): HTMLElement =>
  h("div", { class: "group stack" }, h("h4", null, title), ...children);

export const buttonRow = (...children: readonly Child[]): HTMLElement => h("div", { class: "btn-row" }, ...children);

/** Says what the builder is waiting for. */
export const banner = (title: string, help: string, end: HTMLElement): HTMLElement =>
  h("div", { class: "banner", role: "status" }, h("b", null, title), h("span", null, help), end);

export const emptyChip = (): HTMLElement => h("span", { class: "blank" }, t("common.empty"));

/** Like `replaceChildren`, but skips what `h` skips. */
export const setChildren = (element: Element, ...children: readonly Child[]): void =>
  element.replaceChildren(...h("div", null, ...children).childNodes);
