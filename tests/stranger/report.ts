import { appendFileSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { RunningTill } from "../running-till.ts";

const FOLDER = join(import.meta.dirname, "..", "..", "artefacts", "stranger");
const STEPS_SHOWN = 15;
/** Errors in the log that are no fault of the till. */
const EXPECTED_ERRORS = [
  // A test machine has no printer or file manager, and may have no serial numbers.
  "could not be printed: ",
  "folder could not be opened",
  "no usable hardware identifiers",
  // The walk closes print previews, reloads the page to sign out, and chooses a folder in every file dialog.
  "EISDIR",
  "print window was closed",
  "backup's data was interrupted",
  // A wrong password, passphrase or code, a quantity of a million, a request while a full sync restarts the connection.
  'code="NOT_AUTHENTICATED"',
  "the passphrase is not the one it was written with",
  "handler 'device:pair' failed",
  "too many for one job",
  'code="NETWORK_UNAVAILABLE"',
];

/** Where a walk has been and what it found. Every step and a picture of each fault are kept in artefacts/stranger. */
export class Report {
  readonly routes = new Set<string>();
  readonly dialogs = new Set<string>();
  /** Scenes whose steps could not be played, because the shop no longer had what they need. */
  readonly missedScenes = new Set<string>();
  /** Each fault once, with the seed and the steps that led to it. */
  readonly faults = new Map<string, string>();
  readonly #till: RunningTill;
  readonly #name: string;
  readonly #steps: string[] = [];
  #pictures = 0;
  #logLength = 0;

  constructor(till: RunningTill, name: string) {
    this.#till = till;
    this.#name = name;
    mkdirSync(FOLDER, { recursive: true });
    for (const ending of [".txt", "-texts.log"]) writeFileSync(this.#file(ending), "");
  }

  logStep(step: string): void {
    this.#steps.push(step);
    this.#write(step);
  }

  /** Writes the texts to a file for a person to read, because the walk cannot detect one in the wrong language. */
  logTexts(language: string, texts: readonly string[]): void {
    appendFileSync(this.#file("-texts.log"), texts.map((text) => `${language} ${text.slice(0, 200)}\n`).join(""));
  }

  found(fault: string): void {
    if (this.faults.has(fault)) return;
    const steps = this.#steps.slice(-STEPS_SHOWN).join("\n  ");
    this.faults.set(fault, `${fault}\n${this.#name}, step ${this.#steps.length}, after:\n  ${steps}`);
    this.#write(`FAULT ${this.faults.size} ${fault}`);
  }

  /** Collects the errors from the page, the till's log and head office. */
  async collect(): Promise<void> {
    const { pageErrors, office, page } = this.#till;
    for (const complaint of pageErrors.splice(0)) this.found(`In the console: ${complaint}`);
    for (const refusal of office.refusals) this.found(`Head office refused ${refusal}`);
    // The last line may be half written.
    const written = this.#till.log();
    const log = written.slice(0, written.lastIndexOf("\n") + 1);
    for (const line of log.slice(this.#logLength).split("\n")) {
      const entry = line.slice(line.indexOf(" ") + 1);
      if (entry.startsWith("ERROR") && !EXPECTED_ERRORS.some((text) => entry.includes(text)))
        this.found(`In the log: ${entry}`);
      else if (/^WARN +\[(?!config)/.test(entry)) this.#write(entry);
    }
    this.#logLength = log.length;
    if (this.#pictures === this.faults.size) return;
    this.#pictures = this.faults.size;
    await page.screenshot({ path: this.#file(`-${this.#pictures}.png`) });
  }

  /** Prints how far the walk got. */
  finish(): void {
    const summary = [
      `${this.#name}: ${this.#steps.length} steps, ${this.faults.size} faults`,
      `${this.routes.size} routes: ${[...this.routes].sort().join(" ")}`,
      `${this.dialogs.size} dialogs: ${[...this.dialogs].sort().join(" | ")}`,
      `${this.missedScenes.size} scenes missed: ${[...this.missedScenes].join(" ")}`,
    ].join("\n");
    this.#write(summary);
    console.log(summary);
  }

  #write(line: string): void {
    appendFileSync(this.#file(".txt"), `${line}\n`);
  }

  #file(ending: string): string {
    return join(FOLDER, this.#name.replace(/\W+/g, "-") + ending);
  }
}
