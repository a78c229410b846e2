/*
 * Takes a till from its sign-in screen to an open garment form: openOrderAsManager runs first and
 * returns the texts of the language in use, by which startGarment then finds its option and
 * button.
 */
import type { Page } from "playwright-core";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { type Strings, stringsFor } from "#ui/strings/string-table.ts";
import type { RunningTill } from "./running-till.ts";

/** From the sign-in screen to an empty order. Returns the texts of the manager's language. */
export async function openOrderAsManager({ office, page }: RunningTill): Promise<Strings> {
  const manager = office.signIns.find(({ role }) => role === "store_manager");
  await page.locator("input[type=password]").fill(STAFF_PASSWORD, { timeout: 90_000 });
  await page
    .getByRole("textbox")
    .first()
    .fill(manager?.username ?? "");
  await page.keyboard.press("Enter");
  await page.locator("nav a[href='/orders/new']").press("Enter");
  await page.locator("#order-business-line").waitFor();
  // Read after the order screen is open, when the page has taken the manager's language.
  return stringsFor(await page.evaluate<LanguageCode>("document.documentElement.lang"));
}

export async function startGarment(page: Page, line: BusinessLine, t: Strings): Promise<void> {
  await page.locator("#order-business-line").press("Enter");
  await page.getByRole("option", { name: businessLineLabel(line, t), exact: true }).press("Enter");
  // A key pressed on a disabled button does nothing, so the locator matches the button only once
  // it is enabled.
  await page.getByRole("button", { name: t.orderAddGarment }).and(page.locator(":enabled")).press("Enter");
  await page.locator("#garment-field-__notes__").waitFor();
}
