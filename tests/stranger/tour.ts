import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, vi } from "vitest";
import type { Archive } from "#dev/head-office/archive.ts";
import { changed } from "#dev/head-office/devices.ts";
import type { Random } from "#dev/shop/random.ts";
import type { ShopSize } from "#dev/shop/sizes.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { isDesignerRole, type UserRole } from "#shared/constants/roles.ts";
import { CLOCK_PATH, ROUTES } from "#ui/routes/route-table.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import { OPEN_LIVE } from "../backup-desk.ts";
import { Cashier } from "../cashier.ts";
import { startFiscalProgramForTest } from "../fiscal-program.ts";
import { type RunningTill, startTill } from "../running-till.ts";
import { callForTrials } from "../screenshots/scenes.ts";
import { OPENING_STEPS } from "./opening-steps.ts";
import { Report } from "./report.ts";
import { leadTo, sceneNames } from "./scene-starts.ts";
import { routeOf, Stranger } from "./stranger.ts";

export interface Visit {
  readonly role: UserRole;
  readonly language: LanguageCode;
  /** Moves on a screen of ordinary size. */
  readonly moves: number;
  readonly paths: readonly string[];
  /** Each route is tried until it opens: a record may be refused, and an earlier move may still lead away. */
  readonly retriesUntilOpen?: boolean;
  /** The scenes of tests/screenshots to start from, by their names, before the paths. */
  readonly scenes?: RegExp;
}

interface Tour {
  readonly country: CountryCode;
  readonly seed: number;
  readonly size?: ShopSize;
  /** The second branch of the shop in Pakistan declares its sales to the fiscal program. */
  readonly isFiscal?: boolean;
  readonly visits: readonly Visit[];
}

const ROUTE_PATHS: readonly string[] = Object.values(ROUTES).map(({ path }) => path);
export const ALL_PATHS = [...ROUTE_PATHS, CLOCK_PATH, "/change-password", "/select-store", "/sign-in"];

/** Screens with much more, or much less, to try than the others. */
const SIZES: Readonly<Record<string, number>> = {
  [ROUTES.newOrder.path]: 6,
  [ROUTES.orderSummary.path]: 4,
  [ROUTES.amendOrder.path]: 2,
  [ROUTES.customerRecord.path]: 2,
  [ROUTES.returns.path]: 2,
  [ROUTES.tappeEditor.path]: 3,
  [ROUTES.home.path]: 1,
  [ROUTES.myPay.path]: 0.2,
  [ROUTES.alerts.path]: 0.4,
  [ROUTES.sync.path]: 0.3,
  "/change-password": 0.3,
  "/select-store": 0.1,
  "/sign-in": 0.3,
};
/** Only a till that is stuck takes this long, however busy the machine is. */
const WAIT = { timeout: 180_000, interval: 50 };

/** One try at signing in or out. Several fit into `WAIT`. */
const TRY = { ...WAIT, timeout: 45_000 };
const SCENE_STEP_TIMEOUT = 20_000;

/** Pairs a new till, and runs the stranger on each screen of each visit. */
export async function takeTour({ country, seed, size = "small", isFiscal = false, visits }: Tour): Promise<Report> {
  if (isFiscal) await startFiscalProgramForTest();
  const till = await startTill({ country, seed, size });
  onTestFinished(() => till.stop());
  till.page.setDefaultTimeout(WAIT.timeout);
  const report = new Report(till, `${country} ${size}${isFiscal ? " fiscal" : ""} seed ${seed}`);
  const stranger = new Stranger(till, seed, report);
  try {
    await walk(till, stranger, report, isFiscal, visits);
  } catch (error) {
    report.found(`The walk could not go on: ${String(error)}`);
    // For the picture and the log. The page may be gone.
    await report.collect().catch(() => {});
  }
  report.finish();
  return report;
}

async function walk(
  till: RunningTill,
  stranger: Stranger,
  report: Report,
  isFiscal: boolean,
  visits: readonly Visit[],
) {
  await till.page.getByRole("textbox").waitFor();
  await stranger.look();
  for (let move = 0; move < 4; move++) await stranger.move();
  if (visits.some(({ scenes }) => scenes)) callForTrials(till.office.archive);
  await pair(till, isFiscal ? 1 : 0);

  // Not every shop employs a digital designer.
  const staffed = visits.filter(({ role }) => till.office.archive.all("users").some((user) => user.role === role));
  for (const visit of staffed) {
    report.logStep(`as ${visit.role} in ${visit.language}`);
    await till.page.emulateMedia({ colorScheme: stranger.random.pick(["light", "dark"] as const) });
    stranger.forgetAudits();
    if (visit.scenes) await wanderFromScenes(till, stranger, report, visit);
    for (const path of visit.paths) await wander(till, stranger, report, visit, path);
  }
  await waitUntilPushed(till);
  await report.collect();
}

async function pair(till: RunningTill, branch: number): Promise<void> {
  const { page, office } = till;
  const { archive } = office;
  const storeIds = archive.all("stores").map(({ id }) => id);
  // In the sample shops most people have one branch.
  for (const user of archive.all("users")) {
    if (user.storeIds.length > 0 && branch > 0) archive.commit([["users", changed(user, { storeIds })]]);
  }
  chooseFolderInFileDialogs(till);
  page.on("filechooser", (chooser) => {
    const file = { name: "junk.svg", mimeType: "image/svg+xml", buffer: Buffer.from("<svg><g") };
    // The input may be gone by now.
    chooser.setFiles(file).catch(() => {});
  });
  await page.emulateMedia({ reducedMotion: "reduce" });
  // The form ignores Enter while it is still busy with the stranger's last code.
  await page.reload();
  await page.getByRole("textbox").fill(office.pairingCodes[branch]?.code ?? "");
  await page.keyboard.press("Enter");
  await (await Cashier.signIn(till, "brand_admin")).waitUntilPulled();
}

function chooseFolderInFileDialogs(till: RunningTill): void {
  const backups = join(till.userData, "..", "backups");
  mkdirSync(backups, { recursive: true });
  till.answerDialogs(backups);
}

async function wander(till: RunningTill, stranger: Stranger, report: Report, visit: Visit, path: string) {
  const t = stringsFor(visit.language);
  let movesLeft = Math.ceil(visit.moves * (SIZES[path] ?? 1));
  // The route may open with another record, such as an order that can still be changed.
  let triesLeft = visit.retriesUntilOpen && ROUTE_PATHS.includes(path) ? 30 : path.includes(":") ? 4 : 1;
  while (movesLeft > 0) {
    await closePrintPreviews(till);
    await signIn(till, stranger, visit);
    if (path === "/sign-in") await signOut(till);
    await stranger.open(withIds(path, till.office.archive, stranger.random));
    const isOpen = routeOf(stranger.view.path) === path && !(await till.page.getByText(t.notAllowedTitle).isVisible());
    if (!isOpen && --triesLeft > 0) continue;
    if (!isOpen) return;
    report.routes.add(path);
    if (stranger.random.chance(0.8)) await OPENING_STEPS[path]?.(stranger, till.office.archive);
    // It may stray for a move or two, and starts again now and then with another record.
    const stayUntil = path.includes(":") || path in OPENING_STEPS ? Math.max(0, movesLeft - 25) : 0;
    for (let strayed = 0; movesLeft > stayUntil && strayed < 2; movesLeft--) {
      await stranger.move();
      strayed = routeOf(stranger.view.path) === path ? 0 : strayed + 1;
    }
  }
}

/** Random moves seldom get deep into a dialog, so each scene is played first and the stranger starts from there. */
async function wanderFromScenes(till: RunningTill, stranger: Stranger, report: Report, visit: Visit): Promise<void> {
  const { archive } = till.office;
  const cashier = Cashier.at(till, visit.language);
  const names = sceneNames(archive).filter((name) => visit.scenes?.test(name));
  for (const name of names) {
    await closePrintPreviews(till);
    await signIn(till, stranger, visit);
    report.logStep(`scene ${name}`);
    try {
      till.page.setDefaultTimeout(SCENE_STEP_TIMEOUT);
      await leadTo(name, cashier, stranger);
    } catch (error) {
      report.missedScenes.add(name);
      report.logStep(`missed: ${String(error).split("\n", 3).join(" ")}`);
      continue;
    } finally {
      till.page.setDefaultTimeout(WAIT.timeout);
      // The scene may have chosen a file, which no real dialog returns when asked for a folder.
      chooseFolderInFileDialogs(till);
    }
    await stranger.settle();
    await stranger.audit();
    for (let move = 0; move < visit.moves; move++) await stranger.move();
  }
}

/** Mostly a record that is still being worked on; sometimes an old one, or one that doesn't exist. */
function withIds(path: string, archive: Archive, random: Random): string {
  const storeId = archive.all("devices").at(-1)?.storeId;
  const records: Readonly<Record<string, readonly { readonly id: string }[]>> = {
    orderId: archive
      .all("orders")
      .filter((order) => order.storeId === storeId)
      .slice(random.chance(0.8) ? -20 : 0),
    customerId: archive.all("customers"),
    designerId: archive.all("users").filter(({ role }) => isDesignerRole(role)),
    setId: archive.all("tappe_sets"),
  };
  return path.replace(/:(\w+)/, (_, name: string) => {
    const known = records[name];
    if (!known) throw new Error(`Tell the stranger which records :${name} stands for.`);
    return known.length > 0 && random.chance(0.95) ? random.pick(known).id : "nothing-here";
  });
}

/** The stranger may have signed out, switched to somebody else or reloaded the page, and any of it may be under way. */
async function signIn(till: RunningTill, stranger: Stranger, { role, language }: Visit): Promise<void> {
  const { archive } = till.office;
  await vi.waitFor(async () => {
    const user = archive.all("users").find((one) => one.role === role);
    if (!user) throw new Error(`The sample shop has no ${role}.`);
    await stranger.look();
    await stranger.closeDialogs();
    if (user.languageCode !== language) archive.commit([["users", changed(user, { languageCode: language })]]);
    if ((await signedInUserId(till)) !== user.id) {
      restorePassword(archive, user.id);
      await signOut(till);
      await Cashier.enterPassword(till, user.username);
      await vi.waitUntil(() => signedInUserId(till), TRY);
      await stranger.look();
    }
    const { view } = stranger;
    if (view.language !== language || view.path === "/sign-in")
      throw new Error(`The ${role} is at ${view.path} in ${view.language}.`);
  }, WAIT);
}

const signedInUserId = async (till: RunningTill) => (await till.invoke("auth:get-session"))?.user.userId;

/** The stranger may have changed it. A till never changes the owner's. */
function restorePassword(archive: Archive, userId: string): void {
  const [owners, ...others] = archive.all("user_credentials");
  const own = others.find((one) => one.userId === userId);
  if (!owners || !own || own.passwordHash === owners.passwordHash) return;
  archive.commit([["user_credentials", changed(own, { passwordHash: owners.passwordHash })]]);
}

/** A sign-in that the stranger began may end after the first try. */
async function signOut(till: RunningTill): Promise<void> {
  const { page } = till;
  const passwordBox = page.locator("input[type=password]");
  await vi.waitFor(async () => {
    await till.invoke("auth:sign-out");
    await page.goto(new URL("/sign-in", page.url()).href);
    await vi.waitUntil(async () => (await passwordBox.isVisible()) || signedInUserId(till), TRY);
    if (await signedInUserId(till)) throw new Error("Somebody is still signed in.");
  }, WAIT);
}

async function closePrintPreviews({ page }: RunningTill): Promise<void> {
  const previews = page
    .context()
    .pages()
    .filter((one) => one.url().includes("/print.html"));
  await Promise.all(previews.map((one) => one.close()));
}

/** Head office has answered every write once only refused ones are left in the outbox. */
async function waitUntilPushed({ page }: RunningTill): Promise<void> {
  const waiting = () =>
    page.evaluate<number>(`(async () => {${OPEN_LIVE}
      const rows = await read(database, "sync_state").finally(() => database.close());
      return rows.filter((row) => row.status !== "failed").length;
    })()`);
  await vi.waitFor(async () => expect(await waiting(), "writes that wait to be sent").toBe(0), WAIT);
}
