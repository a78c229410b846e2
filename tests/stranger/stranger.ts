import { matchRoutes } from "react-router";
import { createRandom, type Random } from "#dev/shop/random.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { StringKey } from "#ui/strings/string-table.ts";
import type { RunningTill } from "../running-till.ts";
import type { Report } from "./report.ts";
import type { Control, View } from "./view.ts";
import { aim, audit, go, look, tap } from "./window.ts";
import { isBrokenText, junkText, plausibleText, type Wording, wordingFinder } from "./words.ts";

const KEYS = [
  ..."Tab Tab Shift+Tab Enter Enter Space Escape Backspace Delete Home End PageDown 1 a ?".split(" "),
  ..."ArrowUp ArrowDown ArrowDown ArrowLeft ArrowRight Control+z Control+y Control+Enter".split(" "),
  ..."F2 F7 F8 F9 F10 F10 F10 Control+u Control+f Control+b".split(" "),
];
const ROUTE_PATHS = Object.values(ROUTES).map(({ path }) => ({ path }));

export const routeOf = (path: string): string => matchRoutes(ROUTE_PATHS, path)?.[0]?.route.path ?? path;

/** Clicks, presses keys and types at random, preferring what it has not tried yet. */
export class Stranger {
  readonly random: Random;
  readonly #till: RunningTill;
  readonly #report: Report;
  readonly #uses = new Map<string, number>();
  readonly #finders = new Map<string, ReturnType<typeof wordingFinder>>();
  readonly #audited = new Set<string>();
  #view: View | undefined;

  constructor(till: RunningTill, seed: number, report: Report) {
    this.#till = till;
    this.random = createRandom(seed);
    this.#report = report;
  }

  get view(): View {
    if (!this.#view) throw new Error("The stranger has not looked yet.");
    return this.#view;
  }

  async look(): Promise<View> {
    const view = (this.#view = await look(this.#till.page));
    this.#report.logTexts(view.language, view.newTexts);
    for (const text of view.newTexts) {
      if (isBrokenText(text, view)) this.#report.found(`On the screen: ${text}`);
    }
    await this.#report.collect();
    return view;
  }

  /** Waits briefly for the till to finish. It gives up silently, and never fails. */
  async settle(looks = 15): Promise<void> {
    while ((await this.look()).isBusy && --looks > 0);
  }

  async open(path: string): Promise<void> {
    this.#report.logStep(`open ${path}`);
    await go(this.#till.page, path);
    await this.look();
    await this.settle(100);
  }

  async closeDialogs(): Promise<void> {
    for (let tries = 0; tries < 6 && (this.view.dialog !== undefined || this.view.hasPopup); tries++) {
      await this.#press("Escape");
      await this.look();
    }
  }

  async move(): Promise<void> {
    await this.#auditNewPlace();
    const { controls, dialog, hasPopup } = this.view;
    const boxes = controls.filter(({ kind }) => kind === "box");
    const roll = this.random.whole(1, 100);
    if (roll <= 10 || controls.length === 0) await this.#press(this.random.pick(KEYS));
    else if (roll <= (dialog === undefined ? 20 : 35) && !hasPopup) await this.#fillAndSubmit();
    else if (roll <= 45 && boxes.length > 0) await this.#use(this.#choose(boxes));
    else await this.#use(this.#choose(controls));
    await this.settle();
  }

  /** Types into the box whose label has this key, if there is one, and presses Enter. */
  async enter(key: StringKey, text: string): Promise<void> {
    const box = this.#find(key, "box");
    if (!box) return;
    await this.#type(box, text);
    await this.#press("Enter");
    await this.settle();
  }

  /** Clicks the control whose label has this key, if there is one; in a list that opens, any entry. */
  async click(key: StringKey): Promise<void> {
    const control = this.#find(key);
    if (control) await this.#clickThrough(control);
  }

  #find(key: StringKey, kind?: Control["kind"]): Control | undefined {
    return this.view.controls.find(
      (one) => (kind ?? one.kind) === one.kind && this.#wordingOf(one.name)?.keys.split(" ").includes(key),
    );
  }

  /** Runs axe-core again where it has run before: the screen may look different by now. */
  forgetAudits(): void {
    this.#audited.clear();
  }

  async #auditNewPlace(): Promise<void> {
    const place = this.#place();
    const unaudited = new Set(
      this.view.controls.map((one) => this.#identityOf(one)).filter((one) => !this.#audited.has(one)),
    );
    // A few new controls are a part of the screen that has opened.
    if (this.view.isBusy || (this.#audited.has(place) && unaudited.size < 3)) return;
    for (const one of [place, ...unaudited]) this.#audited.add(one);
    await this.audit();
  }

  /** Runs axe-core on the top dialog, or else on the screen. */
  async audit(): Promise<void> {
    if (this.view.dialog !== undefined) this.#report.dialogs.add(this.#place());
    const first = await audit(this.#till.page);
    if (first.length === 0) return;
    // The page may have changed under the first run.
    await this.settle();
    for (const violation of await audit(this.#till.page)) {
      if (first.includes(violation)) this.#report.found(`axe-core: ${violation}`);
    }
  }

  // ── Choosing ───────────────────────────────────────────────────────────────

  #englishOf(text: string): string | undefined {
    return this.#wordingOf(text)?.english;
  }

  #wordingOf(text: string): Wording | undefined {
    const { language } = this.view;
    if (!this.#finders.has(language)) this.#finders.set(language, wordingFinder(language));
    return this.#finders.get(language)?.(text);
  }

  #place(): string {
    const { path, dialog } = this.view;
    return dialog === undefined ? routeOf(path) : (this.#englishOf(dialog) ?? `a dialog of ${routeOf(path)}`);
  }

  /** The fifty rows of a table count as one control, so that they don't crowd out the button above them. */
  #identityOf({ name, shape, isInFrame }: Control): string {
    return `${isInFrame ? "frame" : this.#place()} ${this.#englishOf(name) ?? shape}`;
  }

  #choose(controls: readonly Control[]): Control {
    const alike = new Map<string, Control[]>();
    for (const control of controls) {
      const identity = this.#identityOf(control);
      alike.set(identity, [...(alike.get(identity) ?? []), control]);
    }
    const [, group] = this.random.weighted(
      [...alike],
      ([identity, group]) => weightOf(group) / (1 + (this.#uses.get(identity) ?? 0)),
    );
    return this.random.pick(group);
  }

  // ── Acting ─────────────────────────────────────────────────────────────────

  async #use(control: Control): Promise<void> {
    const identity = this.#identityOf(control);
    this.#uses.set(identity, (this.#uses.get(identity) ?? 0) + 1);
    if (control.kind === "box") {
      await this.#type(control, this.#textFor(control, this.random.chance(0.5)));
      await this.#press(this.random.pick(["Enter", "Enter", "Tab", "ArrowDown"]));
    } else if (control.kind === "surface" && this.random.chance(0.5)) await this.#drag(control);
    else await this.#click(control, this.random.chance(0.08) ? 2 : 1);
  }

  /**
   * Fills in what is empty or refused, sometimes with junk, and presses the main button. It does so twice, to respond
   * to refusals.
   */
  async #fillAndSubmit(): Promise<void> {
    const place = this.#place();
    for (let round = 0; round < 2 && this.#place() === place; round++) {
      await this.#fillIn();
      const boxes = this.view.controls.filter(({ kind }) => kind === "box");
      if (round === 0 && boxes.length > 0 && this.random.chance(0.6)) {
        const box = this.random.pick(boxes);
        await this.#type(box, this.#textFor(box, true));
        await this.look();
      }
      const main = this.view.controls.filter(({ isPrimary, isInFrame }) => isPrimary && !isInFrame);
      if (main.length === 0) return;
      await this.#click(
        main.at(this.random.chance(0.6) ? -1 : this.random.whole(0, main.length - 1))!,
        this.random.chance(0.15) ? 2 : 1,
      );
      await this.settle();
      if (!this.view.controls.some(({ isInvalid }) => isInvalid)) return;
    }
  }

  async #fillIn(): Promise<void> {
    const place = this.#place();
    const isForm = this.view.dialog !== undefined || this.view.controls.filter(isOpenQuestion).length < 8;
    for (let filled = 0, from = 0; filled < 20 && this.#place() === place; filled++) {
      const next = this.view.controls.slice(from).find((one) => one.isInvalid || (isForm && isOpenQuestion(one)));
      if (!next) return;
      from = next.index + 1;
      if (next.kind === "select" || next.kind === "choice") await this.#clickThrough(next);
      if (next.kind !== "box") continue;
      await this.#type(next, this.#textFor(next, false));
      await this.look();
    }
  }

  async #clickThrough(control: Control): Promise<void> {
    await this.#click(control);
    await this.look();
    if (!this.view.hasPopup || this.view.controls.length === 0) return;
    await this.#click(this.random.pick(this.view.controls));
    await this.look();
  }

  async #click(control: Control, clickCount = 1): Promise<void> {
    const { page } = this.#till;
    this.#note(`${clickCount === 2 ? "double-click" : "click"} ${this.#labelOf(control)}`);
    if (clickCount === 1 && ["button", "link", "choice"].includes(control.kind)) {
      await tap(page, control);
      return;
    }
    const point = await aim(page, control);
    if (point) await page.mouse.click(point.x, point.y, { clickCount });
  }

  async #drag(control: Control): Promise<void> {
    const { page } = this.#till;
    const anywhere = () => aim(page, control, this.random.whole(1, 99) / 100, this.random.whole(1, 99) / 100);
    const [from, to] = [await anywhere(), await anywhere()];
    if (!from || !to) return;
    this.#note(`drag across ${this.#labelOf(control)}`);
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(to.x, to.y, { steps: 3 });
    await page.mouse.up();
  }

  #textFor({ name, accepts }: Control, isJunk: boolean): string {
    if (isJunk) return junkText(accepts, this.random);
    return plausibleText(this.#wordingOf(name)?.keys ?? name, accepts, this.#till.office.archive, this.random);
  }

  async #type(box: Control, text: string): Promise<void> {
    const { page } = this.#till;
    if (!(await tap(page, box))) return;
    this.#note(`type ${JSON.stringify(text.slice(0, 30))} (${text.length}) in ${this.#labelOf(box)}`);
    await (/time|date/.test(box.accepts) ? page.keyboard.type(text.slice(0, 12)) : page.keyboard.insertText(text));
  }

  async #press(key: string): Promise<void> {
    this.#note(`press ${key}`);
    await this.#till.page.keyboard.press(key);
  }

  #labelOf({ name, kind }: Control): string {
    return `${kind} "${(this.#englishOf(name) ?? name).slice(0, 50)}"`;
  }

  #note(step: string): void {
    this.#report.logStep(`${this.#place()}: ${step}`);
  }
}

const isOpenQuestion = ({ isEmpty, isInFrame }: Control): boolean => isEmpty && !isInFrame;

/**
 * The weight of a group of controls. It is low for links, which leave the screen, and for the frame, which every screen
 * has.
 */
function weightOf(group: readonly Control[]): number {
  const [{ kind, isInFrame, isPrimary }] = group as [Control];
  if (isInFrame) return 0.004;
  return (kind === "link" ? 0.3 : isPrimary ? 3 : 1) * Math.min(3, Math.sqrt(group.length));
}
