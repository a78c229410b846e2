import type { Chrome } from "#ui/builder/env/chrome.ts";

type RefName =
  | "unitSeg"
  | "langSeg"
  | "undo"
  | "redo"
  | "help"
  | "export"
  | "exportBadge"
  | "stage"
  | "toolSelect"
  | "toolHand"
  | "fit"
  | "zoomLbl"
  | "wheelBtn"
  | "outlineBtn"
  | "linksBtn"
  | "frameBar"
  | "startCard"
  | "startStyles"
  | "startFill"
  | "startDismiss"
  | "curLbl"
  | "sizeLbl"
  | "cols"
  | "strips"
  | "insp";

/** The shell's named elements. One whose switch is off is absent. */
export type Refs = Readonly<Partial<Record<RefName, HTMLElement>> & Record<"stage" | "cols", HTMLElement>>;

type Switches = Chrome & { readonly readOnly: boolean };

const when = (condition: boolean, markup: string) => (condition ? markup : "");

const icon = (pathData: string, className = "ic") =>
  `<svg class="${className}" viewBox="0 0 20 20" aria-hidden="true"><path d="${pathData}"/></svg>`;

const iconButton = (ref: RefName, tipKey: string, nameKey: string, content: string, attributes = "") =>
  `<button type="button" class="icon-btn" data-ref="${ref}" data-i18n-title="${tipKey}" data-i18n-aria="${nameKey}" ${attributes}>${content}</button>`;

const toggle = (ref: RefName, key: string, pressed: boolean) =>
  `<button type="button" class="btn small quiet" data-ref="${ref}" aria-pressed="${pressed}" data-i18n="${key}" data-i18n-title="${key}Tip"></button>`;

const MARK = `<svg class="mark" viewBox="0 0 28 28" aria-hidden="true">
  <rect x="1" y="1" width="26" height="26" rx="6" fill="currentColor"/>
  <path d="M4 18L8 10L12 18L16 10L20 18L24 10" fill="none" stroke="#fff" stroke-width="2" stroke-linejoin="round" stroke-linecap="round"/>
</svg>`;

const UNDO = icon("M7.5 4L3.5 8l4 4M3.5 8h8.5a4.25 4.25 0 0 1 0 8.5H9", "ic mirrored");
const REDO = icon("M12.5 4l4 4-4 4M16.5 8H8a4.25 4.25 0 0 0 0 8.5h3", "ic mirrored");
const SELECT = icon("M4 3.5l12.5 5-5.4 2.1L9 16.5z");
const HAND = icon(
  "M6.5 11V5a1.25 1.25 0 0 1 2.5 0v4V3.5a1.25 1.25 0 0 1 2.5 0V9 4.5a1.25 1.25 0 0 1 2.5 0v5-2.5a1.25 1.25 0 0 1 2.5 0v5a5.5 5.5 0 0 1-9.9 3.3L3.5 11.6a1.2 1.2 0 0 1 1.8-1.6z",
);
const FIT = icon("M3 7V3h4M13 3h4v4M17 13v4h-4M7 17H3v-4M7 7h6v6H7z");

const LANGUAGES = `<div class="seg" role="radiogroup" data-ref="langSeg" data-i18n-aria="lang.aria">
  <button type="button" role="radio" data-value="fa" lang="fa">فارسی</button>
  <button type="button" role="radio" data-value="en" lang="en" dir="ltr">EN</button>
</div>`;

const EXPORT = `<button type="button" class="btn small primary" data-ref="export">
  <span data-i18n="top.export"></span><span class="badge" data-ref="exportBadge" hidden></span>
</button>`;

const UNITS = `<div class="seg" dir="ltr" role="radiogroup" data-ref="unitSeg" data-i18n-aria="units.aria"></div>`;

const topBar = (on: Switches) => `<header class="top">
  <div class="brand">
    ${when(on.brand, `${MARK}<span class="brand-name" data-i18n="app.name"></span>`)}
    ${when(on.readOnly, `<span class="ro-chip" data-i18n="ro.badge"></span>`)}
  </div>
  ${on.units ? UNITS : "<div></div>"}
  <div class="top-actions">
    ${when(on.langSwitch, LANGUAGES)}
    ${when(on.undoRedo, iconButton("undo", "top.undo.tip", "top.undo", UNDO, "disabled"))}
    ${when(on.undoRedo, iconButton("redo", "top.redo.tip", "top.redo", REDO, "disabled"))}
    ${when(on.help, iconButton("help", "top.help.tip", "top.help", "?"))}
    ${when(on.exportButton, EXPORT)}
  </div>
</header>`;

const VIEW_TOOLBAR = `<div class="floatbar" role="toolbar" data-i18n-aria="stage.view">
  ${iconButton("toolSelect", "stage.toolSelect", "stage.toolSelectAria", SELECT, 'aria-pressed="true"')}
  ${iconButton("toolHand", "stage.toolHand", "stage.toolHandAria", HAND, 'aria-pressed="false"')}
  <span class="divider"></span>
  ${iconButton("fit", "stage.fit", "stage.fitAria", FIT)}
  <span class="zoom-label" dir="ltr" data-ref="zoomLbl">100%</span>
  <button type="button" class="icon-btn" data-ref="wheelBtn" title="Mouse wheel" aria-label="Mouse wheel"></button>
  <span class="divider"></span>
  ${toggle("outlineBtn", "stage.outlines", true)}
  ${toggle("linksBtn", "stage.links", false)}
</div>`;

const START_CARD = `<div class="start-card" data-ref="startCard" hidden>
  <section data-i18n-aria="start.aria">
    <h2 data-i18n="start.title"></h2>
    <p data-i18n="start.text"></p>
    <div data-ref="startStyles"></div>
    <div class="btn-row">
      <button type="button" class="btn primary" data-ref="startFill" data-i18n="start.fill"></button>
      <button type="button" class="btn" data-ref="startDismiss" data-i18n="start.dismiss"></button>
    </div>
  </section>
</div>`;

const STATUS_LINE = `<div class="status">
  <span data-ref="curLbl">&nbsp;</span><span class="spacer"></span><span data-ref="sizeLbl"></span>
</div>`;

/** The markup holds constants only; texts come from `applyI18n`. */
export function shellHtml(on: Switches): string {
  const hasStrips = on.strips && !on.readOnly;
  return `<div class="tp-app">
    ${when(on.topbar, topBar(on))}
    <div class="cols" data-ref="cols" ${when(!hasStrips, 'data-no-strips="1"')} ${when(!on.inspector, 'data-no-insp="1"')}>
      ${when(hasStrips, `<aside class="panel strips" data-ref="strips" data-i18n-aria="strips.aria"></aside>`)}
      <div class="centre">
        <div class="stage" data-ref="stage">
          ${when(on.floatbar, VIEW_TOOLBAR)}
          ${when(on.startCard && !on.readOnly, START_CARD)}
        </div>
        ${when(on.frameBar, `<div class="frame-bar-holder" data-ref="frameBar"></div>`)}
        ${when(on.statusBar, STATUS_LINE)}
      </div>
      ${when(on.inspector, `<aside class="panel insp" data-ref="insp" data-i18n-aria="insp.aria"></aside>`)}
    </div>
  </div>`;
}

export function refsOf(wrapper: HTMLElement): Refs {
  const named = [...wrapper.querySelectorAll<HTMLElement>("[data-ref]")];
  return Object.fromEntries(named.map((element) => [element.dataset.ref, element])) as Refs;
}
