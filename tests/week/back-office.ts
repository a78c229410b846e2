import type { Locator } from "playwright-core";
import { expect } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Cashier } from "../cashier.ts";
import { figureIn } from "./books.ts";
import { type Branch, LONG_WAIT } from "./branch.ts";

export const FLOAT = 5_000;

interface Named {
  readonly name: string;
}

export async function punch(cashier: Cashier, { name }: Named, kind: "in" | "out"): Promise<void> {
  const { page, t, dialog } = cashier;
  await cashier.press("Control+T");
  await cashier.use(cashier.button(fill(kind === "in" ? t.clockButtonInName : t.clockButtonOutName, { name })));
  await cashier.enter(dialog.getByLabel(t.clockPassword), STAFF_PASSWORD, "Enter");
  await dialog.waitFor({ state: "detached" });
  await cashier.use(page.getByRole("link", { name: t.back }));
  await cashier.waitForShell();
}

export async function payOut({ books }: Branch, manager: Cashier, { name }: Named, amount: number): Promise<void> {
  const { t, dialog } = manager;
  await manager.openScreen(t.navPayouts);
  await manager.use(manager.button(fill(t.staffPayName, { name })));
  await manager.enter(dialog.locator("#payout-amount"), String(amount), "Enter");
  await dialog.waitFor({ state: "detached" });
  books.payOf(name).paid += amount;
}

/** The drawers hold the float and what the books say. A `day` before today is taken from the list of missed days. */
export async function closeDay({ books }: Branch, manager: Cashier, day = books.today): Promise<void> {
  const { page, t, dialog } = manager;
  await manager.openScreen(t.navDayClosing);
  if (day !== books.today) await manager.use(page.locator("#missed-days-body").getByRole("button"));
  await expect.poll(() => takingsShown(manager), LONG_WAIT).toEqual(books.takingsOn(day));

  await manager.use(manager.button(t.dayClosingFile));
  await dialog.locator("input:focus").waitFor();
  await manager.type(String(FLOAT + books.cashOn(day)), "Enter");
  await manager.type(String(FLOAT), "Enter");
  await dialog.getByText(t.dayClosingExact).waitFor();
  await manager.use(dialog.getByRole("button", { name: t.dayClosingConfirm }));
  await page.getByText(t.dayClosingDone).waitFor();
  await dialog.waitFor({ state: "detached" });
}

/** On the day that the closing screen shows: for each method, what came in and what went out. */
export async function takingsShown({ page }: Cashier): Promise<number[][]> {
  const rows = await page.locator("[data-slot=day] tbody tr").all();
  return Promise.all(rows.map(figuresInRow));
}

/** Without the first cell, which names the row. */
export const figuresInRow = async (row: Locator): Promise<number[]> =>
  (await row.getByRole("cell").allInnerTexts()).slice(1).map(figureIn);
