import type { Locator } from "playwright-core";
import type { Cashier } from "./cashier.ts";

/** Opens the order and starts a return of one piece, without choosing its reason. */
export async function startReturn(cashier: Cashier, ticket: string, barcode: string): Promise<void> {
  const { page, t } = cashier;
  await cashier.openOrder(ticket);
  await cashier.use(cashier.button(t.retAction));
  await cashier.waitForFocus(page.getByLabel(t.retScanCart));
  await cashier.type(barcode, "Enter");
  await page.getByText(t.retNeedReason).waitFor();
}

/** Presses a toggle directly. A person would reach it with Tab and the arrow keys. */
export const choose = (toggle: Locator) => toggle.press("Enter");

export async function recordReturn(cashier: Cashier): Promise<void> {
  await cashier.page.locator("footer button:enabled", { hasText: "F10" }).waitFor({ timeout: 40_000 });
  await cashier.press("F10");
  // The focus starts on Cancel, or on the amounts where the money can go back in several ways.
  const confirmation = cashier.page.getByRole("alertdialog");
  await cashier.waitForFocus(cashier.button(cashier.t.urCancel).or(confirmation.getByRole("textbox")));
  await cashier.use(confirmation.getByRole("button").last());
}
