/*
 * Gives tests the actions of the backup screen: they click and type as a manager would, then wait
 * until the result shows on the page or in the folder. The actions share one backup folder, one
 * settings file and the strings of one language. `setUp` comes before `backUp`, and to restore a
 * file `prepareRestore` comes before `restore`, which presses only the last button. Two scripts
 * run inside the page and read its database, so that tests can compare before and after.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, vi } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import type { BackupConfig } from "#main/backup/settings.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { FILES_TABLE } from "#ui/db/store/internal-tables.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import type { RunningTill } from "./running-till.ts";

export const PASSPHRASE = "سوزن و نخ and a thimble";

/** What a manager does about backups at the running till. The backup folder goes when the till is stopped. */
export function backupDesk(till: RunningTill, language: LanguageCode = "fa") {
  const t = stringsFor(language);
  // Lies beside `userData`, not in it, so the backups survive when a test deletes `userData` to
  // play a new computer.
  const folder = mkdtempSync(join(till.userData, "..", "stick-"));
  const settingsFile = join(till.userData, "backup.json");
  // Matches the start of a label, so one that goes on with further text is found too. The label is
  // used as a pattern.
  const fill = (label: string, text: string) => till.page.getByLabel(new RegExp(`^${label}`)).fill(text);
  const press = (name: string) => till.page.getByRole("button", { name, exact: true }).click();
  const files = () =>
    readdirSync(folder)
      .filter((name) => name.endsWith(".kvbak"))
      .sort();
  // Read from disk at each call, so a poll sees what the program has just written.
  const settings = () => JSON.parse(readFileSync(settingsFile, "utf8")) as BackupConfig;

  async function openScreen(): Promise<void> {
    // The notice of a restore that was cut off stays over the menu until somebody closes it.
    const closeNotice = till.page.locator("[data-sonner-toast] [data-close-button]");
    await till.page.addLocatorHandler(closeNotice, (button) => button.click());
    await till.page.locator("nav a[href='/settings/backup']").click({ timeout: 120_000 });
    await till.page.getByRole("heading", { level: 1, name: t.backupTitle }).waitFor();
  }

  return {
    t,
    folder,
    files,
    settings,
    fill,
    press,
    openScreen,
    /** Only while the till is not running. */
    changeSettings: (change: Partial<BackupConfig>) =>
      writeFileSync(settingsFile, JSON.stringify({ ...settings(), ...change })),

    async signIn(): Promise<void> {
      const manager = till.office.signIns.find(({ role }) => role === "store_manager");
      await till.page.locator("input[type=password]").fill(STAFF_PASSWORD);
      await till.page
        .getByRole("textbox")
        .first()
        .fill(manager?.username ?? "");
      await till.page.keyboard.press("Enter");
      await openScreen();
    },

    async setUp(beforeSaving = async () => {}): Promise<void> {
      await press(t.passphraseSet);
      await fill(t.passphraseNew, PASSPHRASE);
      await fill(t.passphraseRepeat, PASSPHRASE);
      await till.page.getByText(t.passphraseAcknowledge).click();
      await beforeSaving();
      await press(t.passphraseSave);
      // The answer has to be in place before the button opens the dialog that asks for it.
      till.answerDialogs(folder);
      await press(t.backupFolderChoose);
      await till.page.getByText(folder).waitFor();
    },

    /** Returns the new file's name. */
    async backUp(): Promise<string> {
      const before = files().length;
      await press(t.backupNow);
      // With one file in the folder it waits for two. An old file removed at the same time would
      // keep the count from rising.
      await vi.waitFor(() => expect(files()).toHaveLength(before + 1), { timeout: 600_000 });
      // The names are sorted, so this is the new file only as long as newer names sort last.
      const name = files().at(-1) ?? "";
      await till.page.getByText(name).waitFor();
      return name;
    },

    /** Up to the last button. */
    async prepareRestore(name: string, from = folder): Promise<void> {
      till.answerDialogs(join(from, name));
      await press(t.backupRestore);
      await press(t.restoreChoose);
      await fill(t.restorePassphrase, PASSPHRASE);
      await till.page.keyboard.press("Enter");
      // The code is this till's own, asked of the host. The last button is left to the caller, who
      // may also back out or cut the power.
      await fill(t.restoreTypeCode, (await till.invoke("terminal:get-info")).deviceCode);
    },

    async restore(button: string = t.restoreGo): Promise<void> {
      // Listening starts before the press, since a load that came first would be missed and the
      // wait would run to its end.
      await Promise.all([till.page.waitForEvent("load", { timeout: 1_800_000 }), press(button)]);
      // Waiting for an element would first close the notice.
      const text = () => till.page.evaluate<string>("document.body.innerText");
      await expect.poll(text, { timeout: 60_000 }).toContain(t.restoreDone);
      await openScreen();
    },

    async registerCustomer(name: string, phone: string): Promise<void> {
      await till.page.locator("nav a[href='/customers']").click();
      await till.page.locator("a[href='/customers/new']").first().click();
      await fill(t.customerName, name);
      await fill(t.customerPhone, phone);
      await press(t.saveCustomer);
      await till.page.getByRole("heading", { level: 1, name }).waitFor();
      await openScreen();
    },

    /** The number of documents and a hash of them all, for each collection that a backup carries. */
    contents: () => till.page.evaluate<Record<string, string>>(CONTENTS),
    /** The files that came with documents, which a backup leaves out. */
    attachedFiles: () => till.page.evaluate<unknown[]>(ATTACHED_FILES),
  };
}

/** Reads IndexedDB directly, so that a bug in the dump cannot affect the comparison. */
export const OPEN_LIVE = `
  const answer = (request) => new Promise((done) => (request.onsuccess = () => done(request.result)));
  const read = (database, table, ...range) => answer(database.transaction(table).objectStore(table).getAll(...range));
  const pointers = await answer(indexedDB.open("korvanest_pos_live"));
  const [pointer] = pointers.objectStoreNames.length > 0 ? await read(pointers, "pointer") : [];
  pointers.close();
  const database = await answer(indexedDB.open(pointer?.live ?? "korvanest_pos"));`;

/**
 * Runs in the scope of `OPEN_LIVE`, which declares `read` and `database`. An open connection would
 * hold up a deletion or upgrade of the database, hence the closing.
 */
const ATTACHED_FILES = `(async () => {${OPEN_LIVE}
  return read(database, "${FILES_TABLE}").finally(() => database.close());
})()`;

/**
 * Each digest takes in the one before it, so the last stands for the whole table in order: 250
 * records give reads of 100, 100, 50 and 0, three digests and a text that starts with "250 ". The
 * open lower bound keeps the last record of one batch out of the next. Values under `$` overlay
 * the document's own, so { a: 1, $: { values: { a: 2 } } } counts as { a: 2 }.
 */
const CONTENTS = `(async () => {${OPEN_LIVE}
  const contents = {};
  for (const table of database.objectStoreNames) {
    if (/^\\$|sync_state|saga_executions/.test(table)) continue;
    let [count, hash, range] = [0, "", null];
    for (let records; (records = await read(database, table, range, 100)).length > 0; ) {
      const text = hash + JSON.stringify(records.map(({ $, ...document }) => ({ ...document, ...$?.values })));
      hash = new Uint32Array(await crypto.subtle.digest("SHA-1", new TextEncoder().encode(text))).join("");
      count += records.length;
      range = IDBKeyRange.lowerBound(records.at(-1).id, true);
    }
    contents[table] = count + " " + hash;
  }
  database.close();
  return contents;
})()`;
