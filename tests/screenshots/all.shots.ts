import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test } from "vitest";
import { changed } from "#dev/head-office/devices.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { Cashier, personWith } from "../cashier.ts";
import { ARTEFACTS, saveContactSheet } from "../contact-sheet.ts";
import { startFiscalProgramForTest } from "../fiscal-program.ts";
import { type RunningTill, startTill } from "../running-till.ts";
import { cashierScene, laterScenes } from "./later-scenes.ts";
import { rareScenes } from "./rare-scenes.ts";
import { callForTrials, DESIGN_SCENES, dialogScenes, recordsIn, routeScenes, type Scene, show } from "./scenes.ts";
import { troubleScenes } from "./trouble-scenes.ts";
import { findLayoutFaults, paintIn, scrollBack, scrollOn, SMALL_WINDOWS, waitUntilStill } from "./window.ts";

const SHOP = new RegExp(process.env["SHOTS_SHOP"] ?? "");
const SCENE = new RegExp(process.env["SHOTS_SCENE"] ?? "");
/** A shop has about a hundred scenes, and takes some minutes. */
const SCENES_PER_REPORT = 10;
/** Pictures of what lies below the window's edge, for each scene. */
const MAX_SCROLLS = 2;

// The shop in the United States draws no patterns; the one in the Emirates shows them in English.
const SHOPS = (["small", "empty"] as const)
  .flatMap((size) => (["IR", "PK", "US", "AE"] as const).map((country) => ({ country, size })))
  .filter(({ country, size }) => SHOP.test(`${country}-${size}`));

const LANGUAGES = ["fa", "ur", "en"] as const;
const languagesOf = (scenes: string) => LANGUAGES.filter((language) => SHOP.test(`${scenes}-${language}`));
const TROUBLE = languagesOf("trouble");
const RARE = languagesOf("rare");

const shopCount = SHOPS.length + TROUBLE.length + RARE.length;
let finishedShops = 0;

test.concurrent.for(SHOPS)("$country, $size", async ({ country, size }, { expect, onTestFinished }) => {
  const till = await startTill({ country, size });
  onTestFinished(() => till.stop());
  callForTrials(till.office.archive);
  const shots = new ShotCollection(till, `${country}-${size}`);

  await till.page.getByRole("textbox").fill(till.office.pairingCodes[0]?.code ?? "");
  await shots.add("pairing");
  await till.page.keyboard.press("Enter");
  await till.page.locator("input[type=password]").waitFor();
  await shots.add("sign-in");
  const cashier = await Cashier.signIn(till, "store_manager");
  await cashier.waitUntilPulled();

  const { archive } = till.office;
  const records = recordsIn(archive);
  const scenes = routeScenes(records);
  const designScenes = archive.all("tappe_sets").length > 0 ? DESIGN_SCENES : [];
  if (size !== "empty") scenes.push(...dialogScenes(records), ...laterScenes(records), ...designScenes, cashierScene());
  await shots.addAll(scenes, cashier);
  shots.save();
  expect(till.pageErrors).toEqual([]);
});

test.for(TROUBLE)("trouble, %s", async (languageCode, { expect, onTestFinished }) => {
  await startFiscalProgramForTest();
  const till = await startTill({ country: "PK" });
  onTestFinished(() => till.stop());
  // The second branch is the one that reports to the FBR.
  const cashier = await signInReading(till, "brand_admin", languageCode, 1);
  const shots = new ShotCollection(till, `trouble-${languageCode}`);
  await shots.addAll(troubleScenes(), cashier);
  shots.save();
  expect(till.pageErrors).toEqual([]);
});

test.concurrent.for(RARE)("rare, %s", async (languageCode, { expect, onTestFinished }) => {
  const till = await startTill({ country: "PK" });
  onTestFinished(() => till.stop());
  const cashier = await signInReading(till, "store_manager", languageCode, 0);
  // Some sample shops have no garment that waits.
  for (const line of ["mens", "womens"] as const) await cashier.takeOrder(line);
  const shots = new ShotCollection(till, `rare-${languageCode}`);
  await shots.addAll(rareScenes(), cashier);
  shots.save();
  expect(till.pageErrors).toEqual([]);
});

/** Everybody reads this language from now on. */
function signInReading(till: RunningTill, role: string, languageCode: LanguageCode, branch: number): Promise<Cashier> {
  const { archive, pairingCodes } = till.office;
  archive.commit(archive.all("users").map((user) => ["users", changed(user, { languageCode })]));
  return Cashier.pairAndSignInAs(till, { ...personWith(till, role), languageCode }, pairingCodes[branch]?.code ?? "");
}

/** The pictures of one shop, and what was measured in them. */
class ShotCollection {
  readonly #till: RunningTill;
  readonly #shop: string;
  readonly #folder = mkdtempSync(join(tmpdir(), "shots-"));
  readonly #pictures = new Map<string, string[]>();
  readonly #findings: string[] = [];

  constructor(till: RunningTill, shop: string) {
    this.#till = till;
    this.#shop = shop;
  }

  async addAll(scenes: readonly Scene[], cashier: Cashier): Promise<void> {
    const wanted = scenes.filter(({ name }) => SCENE.test(name));
    for (const [at, scene] of wanted.entries()) {
      if (at % SCENES_PER_REPORT === 0) console.log(`${this.#shop}: ${at} of ${wanted.length} scenes`);
      try {
        await show(scene, cashier);
        await this.add(scene.name);
      } catch (error) {
        this.note(scene.name, `not reached: ${String(error).split("\n")[0]}`);
        await this.#shoot(`${scene.name}, not reached`);
      }
    }
  }

  /** Takes a light and a dark picture of the scene, scrolls down for more, then repeats it in small windows. */
  async add(scene: string): Promise<void> {
    const { page } = this.#till;
    await page.mouse.move(683, 2);
    await waitUntilStill(page);
    const usualFaults = await findLayoutFaults(page);
    for (const finding of usualFaults) this.note(scene, finding);
    await this.#shoot(scene);
    await paintIn(page, "dark");
    await this.#shoot(scene);
    await paintIn(page, "light");
    for (let scrolls = 0; scrolls < MAX_SCROLLS && (await scrollOn(page)); scrolls++) await this.#shoot(scene);
    await scrollBack(page);
    for (const size of SMALL_WINDOWS) {
      await this.#till.resize(size);
      await waitUntilStill(page);
      const found = (await findLayoutFaults(page)).filter((finding) => !usualFaults.includes(finding));
      for (const finding of found) this.note(scene, `at ${size.width} x ${size.height}: ${finding}`);
      await this.#shoot(scene);
    }
    // The next scene may go on from here.
    await this.#till.resize();
  }

  note(scene: string, finding: string): void {
    this.#findings.push(`${scene}: ${finding}\n`);
  }

  save(): void {
    const title = join("screens", this.#shop);
    saveContactSheet(title, this.#pictures);
    writeFileSync(join(ARTEFACTS, title, "findings.txt"), this.#findings.join(""));
    rmSync(this.#folder, { recursive: true });
    const progress = `${++finishedShops} of ${shopCount} shops`;
    console.log(`${progress}: ${join(ARTEFACTS, title, "index.html")}\n${this.#findings.join("")}`);
  }

  async #shoot(scene: string): Promise<void> {
    const earlier = this.#pictures.get(scene) ?? [];
    const path = join(this.#folder, `${scene}-${earlier.length + 1}.png`);
    await this.#till.saveScreenshot(path);
    this.#pictures.set(scene, [...earlier, path]);
  }
}
