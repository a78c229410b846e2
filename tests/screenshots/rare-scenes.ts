/*
 * Gathers the seldom seen scenes into one list and builds those of the day closing and the backup.
 * The day scenes reach their state by setting faults on head office and by committing payments and
 * closings to its archive. The backup scenes write files that are altered, cut short or from
 * another brand, and hand their paths to the till's file dialog. Faults, payments and the name of
 * the first backup carry over from scene to scene, so the order within each list matters.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { argon2id } from "hash-wasm";
import type { BackupManifest } from "#bridge/backup.ts";
import { changed } from "#dev/head-office/devices.ts";
import { encryptBackup } from "#main/backup/format.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { backupDesk, PASSPHRASE } from "../backup-desk.ts";
import type { Cashier } from "../cashier.ts";
import { cashierScenes, rareOrderScenes } from "./rare-order-scenes.ts";
import { andThen, at, click, clickFirst, type Scene } from "./scenes.ts";
import { setbackScenes } from "./setback-scenes.ts";

/** What a shop seldom sees: closes and corrections that head office refuses, and restores that fail. */
export const rareScenes = (): Scene[] => [
  ...dayScenes(),
  ...rareOrderScenes(),
  ...setbackScenes(),
  ...backupScenes(),
  ...cashierScenes(),
];

const online = ({ till }: Cashier) => Promise.resolve(till.office.setFaults([]));
const offline = ({ till }: Cashier) => Promise.resolve(till.office.setFaults([{ kind: "gone" }]));
/**
 * Setting this fault also takes the place of `gone`, so head office answers again and a close or
 * correction made offline gets its refusal without another press. With `times: 1` a single row is
 * refused.
 */
const refuseClose =
  (code: "DUPLICATE" | "CAPABILITY_REQUIRED") =>
  ({ till }: Cashier) =>
    Promise.resolve(till.office.setFaults([{ kind: "refuse-row", code, collection: "day_closings", times: 1 }]));

/**
 * `day-offline` voids the payments that `day-too-large` added, or the day would still be too large
 * to close. The `andThen` scenes after it tell one story: a close made offline, its refusal, a
 * duplicate, and a close from elsewhere.
 */
function dayScenes(): Scene[] {
  const { path } = ROUTES.dayClosing;
  return [
    at("day-too-large", path, takeHugePayments(true), countAndClose),
    at("day-offline", path, takeHugePayments(false), offline, ({ page, t }) =>
      page.getByText(t.dayClosingOffline).waitFor(),
    ),
    andThen("day-closed-offline", countAndClose),
    andThen("day-refused", refuseClose("CAPABILITY_REQUIRED"), ({ page, t }) =>
      page.getByText(t.dayClosingWasRefused).waitFor(),
    ),
    andThen("day-duplicate", refuseClose("DUPLICATE"), countAndClose, ({ page, t }) =>
      page.getByText(t.dayClosingDuplicate).waitFor(),
    ),
    andThen("day-kept-elsewhere", closeTodayElsewhere, ({ page, t }) =>
      page.getByText(t.dayClosingKeptElsewhere).waitFor(),
    ),
    at(
      "day-correction-refused",
      path,
      click("dayClosingOpenDay", "#closing-history"),
      offline,
      correctCount,
      refuseClose("CAPABILITY_REQUIRED"),
      ({ page, t }) => page.getByText(t.dayClosingCorrectionRefused).waitFor(),
    ),
    andThen("day-history", ({ page }) => page.locator("#closing-history").scrollIntoViewIfNeeded()),
    at("refused-dismiss", ROUTES.sync.path, click("syncDismiss")),
    andThen("refused-dismissed", click("syncDismissConfirm", "[role=alertdialog]")),
  ];
}

async function countAndClose({ page, t, dialog }: Cashier): Promise<void> {
  await clickFirst(page.getByRole("button", { name: t.dayClosingFile }));
  await dialog.getByRole("textbox").first().fill("100");
  const notes = dialog.locator("textarea");
  // `isVisible` answers at once and doesn't wait, so the count is filled first and the notes only
  // if their field is there by then. `correctCount` always expects the field.
  if (await notes.isVisible()) await notes.fill("-");
  await clickFirst(dialog.getByRole("button", { name: t.dayClosingConfirm }));
}

async function correctCount({ page, t, dialog }: Cashier): Promise<void> {
  await clickFirst(page.getByRole("button", { name: t.dayClosingAmend }));
  await dialog.getByRole("textbox").first().fill("100");
  await dialog.locator("textarea").fill("-");
  await clickFirst(dialog.getByRole("button", { name: t.dayClosingAmendConfirm }));
}

/** Or voids them again. */
const takeHugePayments =
  (valid: boolean) =>
  async ({ till }: Cashier): Promise<void> => {
    const { archive } = till.office;
    const { storeId } = await till.invoke("terminal:get-info");
    const sample = archive.all("payments").find((one) => one.storeId === storeId && one.type === "payment");
    if (!sample) throw new Error("The sample shop has no payment.");
    const now = new Date().toISOString();
    // The ids are fixed, `HUGE-1` and `HUGE-2`, so a second call with `valid` false writes the
    // same two payments again, now cancelled. When `valid` is true, the last spread adds nothing.
    const huge = (place: number): Payment => ({
      ...sample,
      id: `HUGE-${place}`,
      clientPaymentId: `HUGE-${place}`,
      paymentNumber: 9000 + place,
      deviceCode: "T9",
      paidAt: now,
      method: "cash",
      amount: { ...sample.amount, amount: MAX_MONEY_AMOUNT },
      updatedAt: now,
      ...(!valid && { cancelledAt: now }),
    });
    // One payment at the limit still fits in an amount, and the second brings the sum to twice the
    // limit.
    archive.commit([1, 2].map((place) => ["payments", huge(place)]));
  };

async function closeTodayElsewhere({ till }: Cashier): Promise<void> {
  const { archive } = till.office;
  const { storeId = "" } = await till.invoke("terminal:get-info");
  // Reckons today in the trading zone of PK, so the date suits a shop of that country.
  const businessDate = todayBusinessDate(tradingZoneFor("PK"));
  const closing = archive.all("day_closings").findLast((one) => one.storeId === storeId);
  // Copies the store's last closing under another id and dates it today, as if a second till had
  // filed it. Without a closing to copy nothing is committed, and the scene's wait for its message
  // would time out.
  if (closing) archive.commit([["day_closings", changed({ ...closing, id: "elsewhere" }, { businessDate })]]);
}

function backupScenes(): Scene[] {
  const { path } = ROUTES.backup;
  // Set by `restore-wrong-passphrase`, which makes the one real backup. The broken and foreign
  // files are derived from it later, so that scene must play first.
  const file = { name: "" };
  const choose =
    (make: (cashier: Cashier) => Promise<string> | string, passphrase = PASSPHRASE) =>
    async (cashier: Cashier) => {
      const desk = backupDesk(cashier.till, cashier.language);
      // The answer has to be in place before the button that opens the file dialog is pressed.
      cashier.till.answerDialogs(await make(cashier));
      await desk.press(cashier.t.backupRestore);
      await desk.press(cashier.t.restoreChoose);
      await desk.fill(cashier.t.restorePassphrase, passphrase);
      await cashier.press("Enter");
    };
  const whole = () => file.name;
  return [
    at(
      "restore-wrong-passphrase",
      path,
      online,
      async ({ till, language }) => {
        const desk = backupDesk(till, language);
        await desk.setUp();
        file.name = join(desk.folder, await desk.backUp());
      },
      choose(whole, "not the passphrase at all"),
    ),
    at(
      "restore-other-brand",
      path,
      choose((cashier) => writeBackup(cashier, { brandId: "another" })),
    ),
    at(
      "restore-other-version",
      path,
      choose((cashier) => writeBackup(cashier, { appVersion: "9.0.0", schemaHashes: { orders: "new" } })),
    ),
    at(
      "restore-broken",
      path,
      choose(() => changedFile(file.name, (bytes) => bytes.subarray(0, 600))),
    ),
    at(
      "restore-no-backup",
      path,
      choose(() =>
        changedFile(file.name, () => Buffer.from("A letter to the tailor, much longer than a magic number.")),
      ),
    ),
    at("snapshot-failed", path, failSnapshotRestore),
  ];
}

/**
 * Writes a copy, `a.kvbak` becoming `a-changed.kvbak`, so the next scene can start from the whole
 * file again. The name must contain `.kvbak`, or the path stays the same and the backup itself is
 * overwritten.
 */
function changedFile(file: string, change: (bytes: Buffer) => Buffer): string {
  const path = file.replace(".kvbak", "-changed.kvbak");
  writeFileSync(path, change(readFileSync(file)));
  return path;
}

async function writeBackup({ till }: Cashier, change: Partial<BackupManifest>): Promise<string> {
  const { brandId = "", storeId = "", deviceId = "", deviceCode } = await till.invoke("terminal:get-info");
  const createdAt = new Date().toISOString();
  const sealer = await encryptBackup({
    // Without `outputType` the library would return the hash as hex text instead of bytes.
    argon2: (input) => argon2id({ ...input, outputType: "binary" }),
    passphrase: PASSPHRASE,
    keyId: "another",
    createdAt,
  });
  // `change` is spread last, so a scene overrides just the fields it is about and the rest fits
  // this till.
  const manifest: BackupManifest = {
    appVersion: "1.0.0",
    createdAt,
    brandId,
    storeId,
    deviceId,
    deviceCode,
    schemaHashes: {},
    documentCounts: { orders: 1200 },
    ...change,
  };
  const path = join(till.userData, "..", "other.kvbak");
  const end = sealer.end();
  writeFileSync(path, Buffer.concat([sealer.head(JSON.stringify(manifest)), ...end]));
  return path;
}

/** As if the snapshot had been damaged between the request and the restart. */
async function failSnapshotRestore(cashier: Cashier): Promise<void> {
  const { till, language } = cashier;
  // The settings are changed while the till is down, so that it finds the pending restore when it
  // starts.
  await till.quit();
  backupDesk(till, language).changeSettings({ pendingSnapshotRestore: "20200101-000000" });
  await till.start();
  await cashier.waitForShell();
  // The page is read from the till only now, because the restart has replaced the earlier one.
  await till.page.locator("[data-sonner-toast]").waitFor();
}
