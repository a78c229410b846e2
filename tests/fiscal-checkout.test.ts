/*
 * Follows two sales from the counter to the fiscal program and back to head office's records. The
 * first is declared at once; the second is made while the program is stopped, and is declared
 * after a restart nine days later. The till, the program and the movable clock are separate parts,
 * so each step waits for its effect at head office.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { fbrNumberOf } from "#shared/business/fiscal/fiscal-standing.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { SWEEP_MS } from "#ui/db/fiscal/queue.ts";
import { Cashier, personWith } from "./cashier.ts";
import { startFiscalProgramForTest } from "./fiscal-program.ts";
import { MovableClock } from "./movable-clock.ts";
import { startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000 };

test("an integrated branch declares a sale, keeps selling while the FBR program is down, and catches up after the holidays", async () => {
  // Started before the till, which takes the program's address from the environment.
  const program = await startFiscalProgramForTest();
  const clock = new MovableClock(new Date().toISOString());
  onTestFinished(() => clock.stop());
  const till = await startTill({ country: "PK", clock });
  onTestFinished(() => till.stop());
  const { archive, pairingCodes } = till.office;

  const cashier = await Cashier.pairAndSignInAs(till, personWith(till, "brand_admin"), pairingCodes[1]?.code ?? "");

  const first = await cashier.takeOrder("mens");
  const recordOf = ({ id }: { id: string }) => archive.all("fiscal_invoices").find(({ orderId }) => orderId === id);
  // An order without a record counts as one without attempts, so the wait goes on until a number
  // is there.
  const numberAtHeadOffice = (order: { id: string }, wait = WAIT) =>
    vi.waitUntil(() => fbrNumberOf(recordOf(order) ?? { attempts: [] }), wait);
  const fbrNumber = await numberAtHeadOffice(first);
  const receipt = await vi.waitUntil(() => archive.all("payments").find(({ orderId }) => orderId === first.id), WAIT);
  expect(receipt.posFee?.amount).toBe(1);
  // The fee is added to the bill: a receipt of 5000 is declared as 5001, of which 1 is the fee.
  expect(program.accepted).toMatchObject([{ fbrNumber, TotalBillAmount: receipt.amount.amount + 1, POSServiceFee: 1 }]);

  await program.stop();
  const second = await cashier.takeOrder("mens");
  await till.page.getByRole("alert").filter({ hasText: "FBR" }).waitFor();

  // The record must be at head office before the till quits, as the comparison at the end reads it
  // there.
  await vi.waitUntil(() => recordOf(second), WAIT);
  await till.quit();
  await clock.set(new Date(Date.now() + 9 * DAY_MS).toISOString());
  await program.resume();
  await till.start();
  // A start sweeps at once. If head office cannot be asked yet, the next sweep sends what is old.
  await numberAtHeadOffice(second, { timeout: SWEEP_MS + WAIT.timeout });
  // Both sales were posted once and in the order of sale, although the second had to wait.
  expect(program.postedUsins).toEqual([recordOf(first)?.id, recordOf(second)?.id]);
});
