import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Page } from "playwright-core";
import { onTestFinished, vi } from "vitest";

const PAGE_SHIFT = "globalThis.clockShiftMs";

/**
 * One clock for this process (head office), and for the host and the pages of every till that is started with it. It runs
 * at normal speed. Setting it leaves timers alone, as when a computer wakes from sleep.
 */
export class MovableClock {
  readonly #folder = mkdtempSync(join(tmpdir(), "clock-"));
  readonly #shiftFile = join(this.#folder, "shift");
  readonly #pages = new Set<Page>();
  readonly #RealDate = Date;
  #shiftMs = 0;

  constructor(instant: string) {
    this.#shiftTo(instant);
    vi.stubGlobal(
      "Date",
      shiftedDate(Date, () => this.#shiftMs),
    );
  }

  async set(instant: string): Promise<void> {
    this.#shiftTo(instant);
    const script = `${PAGE_SHIFT} = ${this.#shiftMs}`;
    for (const page of this.#pages) {
      if (page.isClosed()) continue;
      await page.addInitScript(script);
      await page.evaluate(script);
    }
  }

  /** Returns the address of a module that shifts the host's clock, for Node's `--import`. */
  hostModule(): string {
    const file = join(this.#folder, "host.mjs");
    const shift = `() => Number(readFileSync(${JSON.stringify(this.#shiftFile)}, "utf8"))`;
    replaceFile(file, `import { readFileSync } from "node:fs";\n${installation(shift)}`);
    return pathToFileURL(file).href;
  }

  /** Returns a copy of the till's preload script that first sets the page's clock. */
  preloadFrom(original: string): string {
    const file = join(this.#folder, "preload.js");
    const setting = `${PAGE_SHIFT} = ${this.#shiftMs};`;
    replaceFile(file, [setting, installation(`() => ${PAGE_SHIFT}`), readFileSync(original, "utf8")].join("\n"));
    return file;
  }

  /** Applies later changes of the clock to a page that is already open. */
  follow(page: Page): void {
    this.#pages.add(page);
  }

  stop(): void {
    vi.stubGlobal("Date", this.#RealDate);
    rmSync(this.#folder, { recursive: true, force: true });
  }

  #shiftTo(instant: string): void {
    this.#shiftMs = Date.parse(instant) - this.#RealDate.now();
    replaceFile(this.#shiftFile, String(this.#shiftMs));
  }
}

/** For a test that reads the till's date: no midnight comes while it runs. */
export function clockForOneDay(): MovableClock {
  const clock = new MovableClock("2026-06-10T08:00:00Z");
  onTestFinished(() => clock.stop());
  return clock;
}

const installation = (shift: string) => `globalThis.Date = (${shiftedDate.toString()})(Date, ${shift});`;

/** Its source text is also run in other processes, so it may use nothing from this module. */
function shiftedDate(RealDate: DateConstructor, shiftMs: () => number): DateConstructor {
  const now = () => RealDate.now() + shiftMs();
  return new Proxy(RealDate, {
    construct: (target, values, newTarget) => Reflect.construct(target, values.length ? values : [now()], newTarget),
    get: (target, key) => (key === "now" ? now : Reflect.get(target, key)),
  });
}

/** Replaces the file atomically, because a running till may be reading it. */
function replaceFile(file: string, text: string): void {
  writeFileSync(`${file}.new`, text);
  renameSync(`${file}.new`, file);
}
