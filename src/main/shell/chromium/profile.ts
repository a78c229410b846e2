import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";

/** The folder of the browser that shows the till, in the user-data folder. */
export const MAIN_PROFILE = "browser";
/** Chromium's name for the folder of a profile's first user; the pages' storage lies in it. */
export const USER_FOLDER = "Default";

/** Turns off browser features that would save staff passwords or translate receipts. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  browser: { enable_spellchecking: false },
  // Resets any zoom chosen from the window's menu at each start.
  partition: { per_host_zoom_levels: {} },
};

/** Prepares the browser's profile folder. Call it only while holding the single-instance lock. */
export function prepareProfile(folder: string): void {
  const file = join(folder, USER_FOLDER, "Preferences");
  mkdirSync(join(folder, USER_FOLDER), { recursive: true });
  removeLockOfOtherHost(folder);
  writeFileSync(file, JSON.stringify(merge(readPreferences(file), PREFERENCES)));
}

/**
 * The browser refuses a profile that is locked by another computer. A killed browser's lock looks like that once this
 * computer has been renamed.
 */
function removeLockOfOtherHost(folder: string): void {
  const lock = join(folder, "SingletonLock");
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is no lock.
  }
}

type Preferences = { [key: string]: unknown };

function readPreferences(file: string): Preferences {
  try {
    return JSON.parse(readFileSync(file, "utf8")) as Preferences;
  } catch {
    return {};
  }
}

function merge(known: Preferences, wanted: Preferences): Preferences {
  const merged = { ...known };
  for (const [key, value] of Object.entries(wanted)) {
    const isGroup = isPreferences(value) && Object.keys(value).length > 0;
    merged[key] = isGroup ? merge(isPreferences(known[key]) ? known[key] : {}, value) : value;
  }
  return merged;
}

const isPreferences = (value: unknown): value is Preferences => typeof value === "object" && value !== null;
