import { createHash } from "node:crypto";
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Page } from "playwright-core";
import { buildShop } from "#dev/shop/build-shop.ts";
import { SHOP_SIZES } from "#dev/shop/sizes.ts";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import { COMPILED_SCHEMA_DIGESTS } from "#shared/generated/validators.js";
import { type RunningTill, startTill } from "./running-till.ts";

type Size = "small" | "large";

/** Windows has no such number, and gives each user a temporary folder. */
const USER = process.getuid?.() ?? 0;
/** Outside the checkout, so that several checkouts share the profiles. Several users do not. */
const CACHE = join(tmpdir(), `till-profiles-${USER}`);
const OFFICE_FILE = "head-office.jsonl";
/** The files that decide how documents lie in the database, beside the schemas. */
const STORAGE_FILES = ["local-indexes.ts", "internal-tables.ts", "record.ts"].map((name) =>
  join(import.meta.dirname, "..", "src", "renderer", "db", "store", name),
);
/** A shop's history ends when its profile is made, so an old profile would have no recent work. */
const MAX_AGE_MS = 7 * 86_400_000;
const PROFILES_KEPT = 3;

/**
 * A paired till that holds the whole sample shop, on its sign-in screen, beside its head office. It runs on a copy of a
 * cached profile, so a test may change anything. The first call after a change of the schemas, the indexes or the shop
 * makes the profile by a real first replication: seconds for the small shop, many minutes for the large one.
 */
export async function startStockedTill(size: Size): Promise<RunningTill> {
  const profile = await cachedProfile(size);
  const appData = mkdtempSync(join(tmpdir(), "till-"));
  cpSync(profile, appData, { recursive: true, verbatimSymlinks: true });
  const till = await startTill({ dataFile: join(appData, OFFICE_FILE) }, appData);
  await till.page.locator("input[type=password]").waitFor();
  return till;
}

async function cachedProfile(size: Size): Promise<string> {
  const profile = join(CACHE, `${size}-${keyOf(size)}`);
  const lock = `${profile}.lock`;
  mkdirSync(CACHE, { recursive: true, mode: 0o700 });
  if (lstatSync(CACHE).uid !== USER) throw new Error(`${CACHE} belongs to another user`);
  while (!existsSync(profile)) {
    if (!takeLock(lock)) {
      await pause(1000);
      continue;
    }
    try {
      await makeProfile(size, profile);
      removeUnusedProfiles(size);
    } finally {
      rmSync(lock, { force: true });
    }
  }
  utimesSync(profile, new Date(), new Date());
  return profile;
}

/**
 * The key uses the documents that the shop generates, not its source, so that a new comment does not rebuild the
 * profile.
 */
function keyOf(size: Size): string {
  const hash = createHash("sha256");
  hash.update(JSON.stringify([COMPILED_SCHEMA_DIGESTS, SHOP_SIZES[size], Math.floor(Date.now() / MAX_AGE_MS)]));
  for (const file of STORAGE_FILES) hash.update(readFileSync(file, "utf8").replace(/\/\*[^]*?\*\/|\/\/.*|\s/g, ""));
  hash.update(JSON.stringify(buildShop({ country: "IR", size, seed: 1, now: Date.UTC(2026, 2, 5), days: 20 })));
  return hash.digest("hex").slice(0, 12);
}

async function makeProfile(size: Size, profile: string): Promise<void> {
  console.log(`Making a till that holds the ${size} shop, in ${profile} …`);
  const startedAt = Date.now();
  const appData = `${profile}.new`;
  rmSync(appData, { recursive: true, force: true });
  mkdirSync(appData);
  const till = await startTill({ size, dataFile: join(appData, OFFICE_FILE) }, appData);
  try {
    await till.page.getByRole("textbox").fill(till.office.pairingCodes[0]?.code ?? "");
    await till.page.keyboard.press("Enter");
    await till.page.locator("input[type=password]").waitFor({ timeout: 600_000 });
    while ((await collectionsPulled(till.page)) < COLLECTION_NAMES.length) await pause(1000);
    await till.quit();
    renameSync(appData, profile);
  } finally {
    await till.stop();
  }
  console.log(`Made in ${Math.round((Date.now() - startedAt) / 1000)} s.`);
}

export const collectionsPulled = (page: Page): Promise<number> =>
  page.evaluate(`new Promise((done) => {
    indexedDB.open("korvanest_pos").onsuccess = ({ target: { result: database } }) => {
      database.transaction("$replication").objectStore("$replication").getAll().onsuccess = ({ target }) => {
        done(target.result.filter((state) => state.completedAt).length);
        database.close();
      };
    };
  })`);

/** Another process may be making the same profile. The lock of one that has died is cleared. */
function takeLock(lock: string): boolean {
  try {
    writeFileSync(lock, String(process.pid), { flag: "wx" });
    return true;
  } catch {
    if (!isHeld(lock)) rmSync(lock, { force: true });
    return false;
  }
}

function isHeld(lock: string): boolean {
  try {
    // Signal 0 only asks whether the process exists.
    return process.kill(Number(readFileSync(lock, "utf8")), 0);
  } catch {
    return false;
  }
}

function removeUnusedProfiles(size: Size): void {
  const profiles = readdirSync(CACHE)
    .filter((name) => name.startsWith(size) && !name.includes("."))
    .map((name) => join(CACHE, name))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs);
  for (const profile of profiles.slice(PROFILES_KEPT)) rmSync(profile, { recursive: true, force: true });
}
