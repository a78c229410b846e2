/*
 * Runs the same story once per language, each time on a new till with its own head office. Labels
 * and headings come from the string table, so a step fails if the screen shows another language or
 * wording. Faults set on head office and crashes of the till alternate, and each restart has to
 * carry on from what was already stored. Numbered pictures are taken along the way.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import { startTill } from "./running-till.ts";

/** Pictures of each step, to look at after a change: build/screenshots. */
const PICTURES = join(import.meta.dirname, "..", "build", "screenshots");
mkdirSync(PICTURES, { recursive: true });

/**
 * A new shop's first morning, in each language: the till is paired, the plug is pulled while it fetches the shop, a cashier
 * signs in with a password that must change, the network goes, a customer is registered, the plug is pulled again, and in
 * the end head office has that customer.
 */
test.each<LanguageCode>(["fa", "ur", "en"])(
  "a till is paired, signed into and given its first customer, in %s",
  async (language) => {
    const t = stringsFor(language);
    const phone = "09351112233";
    const till = await startTill();
    const { office } = till;
    let pictures = 0;
    // The counter starts anew for each language, which gives fa-1.png, fa-2.png and so on; another
    // run overwrites them.
    const picture = () => till.page.screenshot({ path: join(PICTURES, `${language}-${++pictures}.png`) });
    const title = (name: string) => till.page.getByRole("heading", { level: 1, name }).waitFor();
    // Only spaces and asterisks may follow the label. The anchors keep a short label from matching
    // a longer one that contains it.
    const fill = (label: string, text: string) => till.page.getByLabel(new RegExp(`^${label}[ *]*$`)).fill(text);
    const press = (name: string) => till.page.getByRole("button", { name, exact: true }).click();
    const connection = (text: string) =>
      till.page.locator("header [data-slot=badge]", { hasText: text }).waitFor({ timeout: 40_000 });

    try {
      const cashier = office.signIns.find(({ role }) => role === "cashier");
      const credentials = office.archive.all("user_credentials").find(({ userId }) => userId === cashier?.id);
      const [brand] = office.archive.all("brands");
      if (!cashier || !credentials || !brand) throw new Error("The sample shop has no cashier.");
      // A sign-in is a user together with the plain password. The password is split off, so that
      // it is not written to the users collection.
      const { password: _, ...person } = cashier;
      // Committed before pairing, so the till's first pull already brings the language and the
      // forced password change.
      office.archive.commit([
        ["brands", { ...brand, defaultLanguageCode: language }],
        ["users", { ...person, languageCode: language }],
        ["user_credentials", { ...credentials, mustChangePassword: true }],
      ]);

      await till.page.getByRole("textbox").fill(office.pairingCodes[0]?.code ?? "");
      // Slowing each pull keeps the progress on screen long enough to be photographed, and makes
      // the crash fall while the shop is being fetched.
      office.setFaults([{ kind: "slow", ms: 400, path: "/v1/sync/pull" }]);
      await till.page.keyboard.press("Enter");
      await till.page.locator("[role=progressbar], [role=status]").first().waitFor();
      await picture();
      await till.crash();
      office.setFaults([]);
      // No code is entered again: the sign-in heading must appear from the pairing that was stored
      // before the crash.
      await till.start();

      await title(t.signInTitle);
      await picture();
      await fill(t.username, cashier.username);
      await fill(t.password, STAFF_PASSWORD);
      await press(t.signIn);
      await title(t.changePasswordTitle);
      await fill(t.currentPassword, STAFF_PASSWORD);
      await fill(t.newPassword, "needle & thread");
      await fill(t.confirmNewPassword, "needle & thread");
      await picture();
      await press(t.savePassword);
      await till.page.locator("nav a").first().waitFor();
      await connection(t.syncOnline);
      await picture();

      office.setFaults([{ kind: "gone" }]);
      // The customer is entered only after the till has noticed the loss, so that saving cannot
      // lean on head office.
      await connection(t.syncOffline);
      await till.page.locator("nav a[href='/customers']").click();
      await till.page.locator("a[href='/customers/new']").first().click();
      await fill(t.customerName, "Zarina Balouch");
      await fill(t.customerPhone, phone);
      await picture();
      await press(t.saveCustomer);
      await title("Zarina Balouch");
      // The heading with the name is the till's word that the customer is saved, so a crash right
      // after it must lose nothing.
      await till.crash();

      // Without a network the same person goes on where the plug was pulled.
      await till.start();
      await till.page.locator("nav a[href='/customers']").click();
      await till.page.getByRole("searchbox").fill(phone);
      await till.page.getByRole("link", { name: /Zarina Balouch/ }).waitFor();
      await till.page.locator("header", { hasText: t.syncPendingWrites }).first().waitFor();
      await picture();

      office.setFaults([]);
      const arrived = () => office.archive.all("customers").filter(({ name }) => name === "Zarina Balouch").length;
      // The count stays 0 until the write arrives. Expecting exactly 1 also refuses a customer
      // that came in twice.
      await expect.poll(arrived, { timeout: 60_000 }).toBe(1);
      await connection(t.syncOnline);
      expect(till.pageErrors).toEqual([]);
    } catch (error) {
      // A failed picture is ignored here, since it would otherwise replace the error that explains
      // the failure.
      await picture().catch(() => {});
      throw error;
    } finally {
      await till.stop();
    }
  },
);
