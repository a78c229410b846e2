import type { Cashier } from "./cashier.ts";

/** What a person does at the workshop's stations: garments, designers, trials and shelves. */
export function stationsDesk(cashier: Cashier) {
  const { t } = cashier;
  const dialog = () => cashier.page.locator("[role=dialog], [role=alertdialog]");
  const usable = () => cashier.page.locator(":not([aria-disabled=true])");

  /** Presses a button of the open dialog. */
  const press = (name: string) => cashier.use(dialog().getByRole("button", { name, exact: true }).and(usable()));

  /** Scans a garment's tag at a station, and presses one of its row's buttons. The designers' station has a `path`. */
  async function actAt(station: string, tag: string, action: string, path?: string): Promise<void> {
    const { page } = cashier;
    await cashier.openScreen(station);
    if (path) await page.getByRole("group", { name: t.designPathLabel }).getByRole("button", { name: path }).click();
    await cashier.enter(page.getByRole("searchbox").first(), tag, "Enter");
    const [button, showAll] = [cashier.button(`${action} ${tag}`), cashier.button(t.ticketClearOtherFilters)];
    await button.or(showAll).first().waitFor();
    if (!(await button.isVisible())) await cashier.use(showAll);
    await cashier.use(button);
  }

  /** Presses the dialog's final button, and waits until it has closed, with the one that it was opened from. */
  async function confirm(name: string): Promise<void> {
    await press(name);
    await dialog().first().waitFor({ state: "detached" });
  }

  /** Chooses an artisan in the assign dialog, and confirms. */
  async function giveTo({ name }: { readonly name: string }, beforeConfirming?: () => Promise<void>): Promise<void> {
    await cashier.use(dialog().getByRole("button", { name }).first(), "Space");
    await beforeConfirming?.();
    await cashier.use(dialog().locator("button[type=submit]").and(usable()));
    await dialog().waitFor({ state: "detached" });
  }

  return { dialog, press, actAt, confirm, giveTo };
}
