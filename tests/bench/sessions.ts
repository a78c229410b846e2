import type { Cashier } from "../cashier.ts";

const SESSIONS = 3;

/** Calls `time` in several new sessions, on the home screen after a first sale, so that a first time has a median too. */
export async function inNewSessions(cashier: Cashier, time: () => Promise<unknown>): Promise<void> {
  for (let session = 0; session < SESSIONS; session++) {
    if (session > 0) await cashier.page.reload();
    await cashier.waitForShell();
    await cashier.takeOrder("retail");
    await goHome(cashier);
    await time();
  }
}

export async function goHome(cashier: Cashier): Promise<void> {
  const { page, t } = cashier;
  const home = page.getByRole("link", { name: t.navHome }).first();
  await cashier.use(home);
  await home.and(page.locator("[aria-current=page]")).waitFor();
}
