/*
 * Puts an object on `window` through which a driver outside the page can see and work whatever
 * screen is up, going by roles, labels and styles. A look describes the usable controls and keeps
 * their elements in a list; aiming and tapping take an index into that list. So a look has to come
 * first, and the next look changes what an index means. Texts already reported are remembered too,
 * so that a look returns just the new ones. Changing the path and auditing accessibility need no
 * look before them.
 */
import axe from "axe-core";
import type { Control, Point, StrangerInPage, View } from "../stranger/view.ts";

const BOXES = "textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file], [type=color])";
/**
 * The order decides, since `describe` takes the first selector that matches. A button with the
 * role combobox is a "select", and a link with the role menuitem is an "option".
 */
const KINDS: readonly (readonly [Control["kind"], string])[] = [
  ["box", BOXES],
  ["select", "select, [role=combobox]"],
  ["option", "[role=option], [role^=menuitem]"],
  ["choice", "[role=radio], [role=checkbox], [role=switch], [aria-pressed], [type=checkbox], [type=radio]"],
  ["link", "a[href]"],
  ["button", "button, summary, [role=button], [role=tab]"],
  ["surface", "[tabindex='0'], [type=range], .cursor-pointer"],
];
const CONTROLS = KINDS.map(([, selector]) => selector).join();
const DIALOGS = "dialog[open], [role=alertdialog], [role=dialog]:not([data-side]), [data-slot=sheet-content]";
const POPUPS = "[role=listbox], [role=menu], [role=dialog][data-side]";
const OUT_OF_USE = ":disabled, [aria-disabled=true], [inert], [aria-hidden=true], [data-closed][role]";
const FRAME = "[data-slot=sidebar], [data-slot=sidebar-rail], header:has([data-slot=sidebar-trigger])";
const ALERTS = "[role=alert], [data-sonner-toast]";
const MARKS = "[aria-invalid=true], [data-invalid=true]";
const BUSY = "[aria-busy=true], [data-slot=skeleton], [data-slot=spinner]";

/**
 * Replaced as a whole by every look. `View` carries indexes into it because elements can't leave
 * the page.
 */
let seenControls: readonly Element[] = [];
const seenTexts = new Set<string>();
let lastAlertTexts: readonly string[] = [];

/** The builder lives in a shadow root. */
function rootsUnder(root: Element | ShadowRoot): (Element | ShadowRoot)[] {
  // `querySelectorAll` stops at a shadow boundary, so each root has to be searched on its own, and
  // roots inside roots by recursion. Just `div` hosts are considered.
  const inner = [...root.querySelectorAll("div")].flatMap(({ shadowRoot }) => shadowRoot ?? []);
  return [root, ...inner.flatMap(rootsUnder)];
}

const findAll = (root: Element, selector: string): Element[] =>
  rootsUnder(root).flatMap((one) => [...one.querySelectorAll(selector)]);

const isUsable = (element: Element): boolean =>
  element.checkVisibility({ visibilityProperty: true }) && !element.closest(OUT_OF_USE);

/**
 * Takes the last usable match in the order of the search as the one on top.
 */
const topmost = (selector: string): Element | undefined => findAll(document.body, selector).findLast(isUsable);

/**
 * An `aria-label` wins, then the text of a label or of the element itself, then placeholder and
 * title. One shortcut or asterisk at the end is cut off: "Save F9" gives "Save", and "Name *"
 * gives "Name".
 */
function nameOf(element: Element): string {
  const root = element.getRootNode() as Document | ShadowRoot;
  const labelId = element.getAttribute("aria-labelledby")?.split(" ")[0] ?? "";
  const label = root.getElementById(labelId) ?? (element as HTMLInputElement).labels?.[0];
  const text = (label ?? element).textContent.replace(/(F\d+|Ctrl\+\w|\*)\s*$/, "").trim();
  const fallback = element.getAttribute("placeholder") ?? element.getAttribute("title") ?? "";
  return (element.getAttribute("aria-label") ?? (text || fallback)).slice(0, 120);
}

function describe(element: Element, index: number): Control {
  const { type = "", inputMode = "", value = "" } = element as Partial<HTMLInputElement>;
  return {
    index,
    kind: KINDS.find(([, selector]) => element.matches(selector))?.[0] ?? "surface",
    name: nameOf(element),
    shape: `${element.tagName} ${element.getAttribute("class")?.length}`,
    accepts: `${type} ${inputMode}`,
    isEmpty: element.matches(BOXES) ? value === "" : element.hasAttribute("data-placeholder"),
    isInvalid: element.closest(MARKS) !== null,
    isPrimary: element.matches("[type=submit], button.bg-primary, button.bg-destructive-surface"),
    isInFrame: element.closest(FRAME) !== null,
  };
}

function newTexts(): string[] {
  const texts = rootsUnder(document.body).flatMap((root) => {
    // A `value` counts as text just for a usable box, so the values of checkboxes and hidden
    // inputs are left out.
    const found = [...root.querySelectorAll("[aria-label], [title], [placeholder], input")].flatMap((element) =>
      ["aria-label", "title", "placeholder", "value"].flatMap((name) =>
        name === "value" && !(element.matches(BOXES) && isUsable(element)) ? [] : (element.getAttribute(name) ?? []),
      ),
    );
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      if (!node.parentElement?.matches("style, script")) found.push(node.textContent ?? "");
    }
    return found;
  });
  // A refusal that comes again is judged again: this time nothing may be marked.
  for (const text of lastAlertTexts) if (!texts.includes(text)) seenTexts.delete(text.trim());
  // The texts of the last alerts are forgotten above before this list is renewed. A refusal seen
  // in one look, gone in the next and back in the third is therefore new again, while one that
  // stays on screen is reported once.
  const alerts = findAll(document.body, ALERTS).map(({ textContent }) => textContent);
  lastAlertTexts = texts.filter((text) => alerts.some((alert) => alert.includes(text)));
  const fresh = [...new Set(texts.map((text) => text.trim()))].filter((text) => !seenTexts.has(text));
  for (const text of fresh) seenTexts.add(text);
  return fresh;
}

/** A window behind a print preview gets no frames. */
const nextFrame = () =>
  new Promise((resolve) => {
    // The timeout inside the frame callback lets that frame be drawn first. Whichever of the two
    // timers comes second has no effect, as a promise settles once.
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 100);
  });

async function look(): Promise<View> {
  await nextFrame();
  const dialog = topmost(DIALOGS);
  // A list box that stands in the page itself has no `data-side` around it and is no popup. A
  // sheet with a side can match both selectors, which is why `hasPopup` compares the two elements.
  const popup = findAll(document.body, POPUPS).findLast((one) => isUsable(one) && one.closest("[data-side]"));
  // Must be set before the view is built, because `controls` and `isBusy` read it. An open popup
  // or dialog hides the controls behind it from the list.
  seenControls = findAll(popup ?? dialog ?? document.body, CONTROLS).filter(isUsable);
  return {
    path: location.pathname,
    language: document.documentElement.lang,
    dialog: dialog && nameOf(dialog),
    hasPopup: popup !== undefined && popup !== dialog,
    isBusy: topmost(BUSY) !== undefined || seenControls.length === 0,
    hasMarks: findAll(document.body, MARKS).length > 0,
    controls: seenControls.map(describe),
    newTexts: newTexts(),
  };
}

/**
 * `across` and `down` are fractions of the element's box: with left 40 and width 200, 0.5 gives x
 * = 140. The result is undefined if the element has gone or is still covered after the second try,
 * which scrolls it to the centre.
 */
function aim(index: number, across: number, down: number, block: ScrollLogicalPosition = "nearest"): Point | undefined {
  const element = seenControls[index];
  if (!element?.isConnected) return undefined;
  element.scrollIntoView({ block, inline: "nearest", behavior: "instant" });
  const { left, top, width, height } = element.getBoundingClientRect();
  const point = { x: left + width * across, y: top + height * down };
  // Asks the element's own root, since the document would answer with the shadow host instead of
  // what lies inside it.
  const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(point.x, point.y);
  if (hit && (element.contains(hit) || hit.contains(element) || hit.closest("label"))) return point;
  // A sticky bar may have covered it.
  return block === "nearest" ? aim(index, across, down, "center") : undefined;
}

function tap(index: number): boolean {
  const element = seenControls[index];
  if (!(element instanceof HTMLElement) || !isUsable(element) || !aim(index, 0.5, 0.5)) return false;
  element.focus();
  // Selecting the content makes whatever is typed next replace it.
  if (element.matches(BOXES)) (element as HTMLInputElement).select();
  else element.click();
  return true;
}

function go(path: string): void {
  // `pushState` fires no event of its own, so a `popstate` is sent by hand for listeners to notice
  // the new path.
  history.pushState(null, "", path);
  dispatchEvent(new PopStateEvent("popstate"));
}

async function audit(): Promise<string[]> {
  // Text that is still fading in has too little contrast.
  for (const animation of document.getAnimations()) {
    // `finish` throws on an animation that repeats for ever, so those are left running.
    if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
  }
  const { violations } = await axe.run(topmost(DIALOGS) ?? document, { resultTypes: ["violations"], preload: false });
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) =>
      nodes.slice(0, 3).map(({ html, failureSummary = "" }) => `${id}: ${html}\n${failureSummary}`),
    );
}

const stranger: StrangerInPage = { look, aim, tap, go, audit };
Object.assign(window, { stranger });
