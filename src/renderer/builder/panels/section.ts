import { type Child, h } from "#ui/builder/dom.ts";
import { ico } from "#ui/builder/icons.ts";
import { keepLive, type LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import type { Store } from "#ui/builder/store/store.ts";

export interface SectionSpec {
  readonly store: Store;
  /** Sections of one id share their remembered state. */
  readonly id: string;
  readonly title: string;
  readonly tip?: string;
  /** Until the user has folded or opened it. */
  readonly open: boolean;
  /** The section adds its update here, to be run after every change of the store. */
  readonly live: LiveUpdates;
  readonly body: HTMLElement;
  readonly summary?: () => string | readonly Child[] | null | undefined;
  /** While it returns true, the section is open and cannot be folded. */
  readonly force?: () => boolean;
  readonly class?: string;
  /** Stands in the head, beside the toggle. */
  readonly extra?: Child;
}

/** Keeps the ids of bodies unique, also with several builders on a page. */
let sectionsOnPage = 0;

export const chevron = (): SVGSVGElement => ico("M7.5 4.5L13 10l-5.5 5.5", "ic chevron");

export function sectionOpen({ prefs }: Store, id: string, byDefault: boolean): boolean {
  const remembered: unknown = prefs.sec?.[id];
  return typeof remembered === "boolean" ? remembered : byDefault;
}

export function remember(store: Store, id: string, open: boolean): void {
  store.prefs.sec = { ...store.prefs.sec, [id]: open };
  store.savePrefs();
}

/** A foldable part of a panel. */
export function section(spec: SectionSpec): HTMLElement {
  const { store, id, title, tip, open, body, force } = spec;
  const content = h("div", { class: "sec-body", id: `sec-${id.replace(/[^\w-]/g, "-")}-${++sectionsOnPage}` }, body);
  const summary = h("span", { class: "sec-sum" });
  const toggle = h(
    "button",
    { type: "button", class: "sec-toggle", title: tip, "aria-controls": content.id, onclick: flip },
    chevron(),
    h("span", { class: "sec-title" }, title),
    summary,
  );
  const head = h("div", { class: "sec-head" }, toggle, spec.extra);
  const element = h("section", { class: `sec ${spec.class ?? ""}`.trim(), dataset: { sec: id } }, head, content);

  function flip(): void {
    if (force?.()) return;
    remember(store, id, !sectionOpen(store, id, open));
    paint();
  }

  function paint(): void {
    const forced = force?.() ?? false;
    const isOpen = forced || sectionOpen(store, id, open);
    element.classList.toggle("open", isOpen);
    toggle.classList.toggle("forced", forced);
    toggle.setAttribute("aria-expanded", String(isOpen));
    content.hidden = !isOpen;
    showSummary(summary, spec.summary?.());
  }

  keepLive(spec.live, paint);
  return element;
}

/** Skips an unchanged text, because this runs on every frame of a drag. */
function showSummary(element: HTMLElement, summary: string | readonly Child[] | null | undefined): void {
  if (summary && typeof summary !== "string") element.replaceChildren(...h("span", null, ...summary).childNodes);
  else if (element.childElementCount > 0 || element.textContent !== (summary ?? ""))
    element.textContent = summary ?? "";
}
