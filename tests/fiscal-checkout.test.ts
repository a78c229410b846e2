import { expect, onTestFinished, test, vi } from "vitest";
import { fbrNumberOf } from "#shared/business/fiscal/fiscal-standing.ts";
import { Cashier, personWith } from "./cashier.ts";
import { startFiscalProgramForTest } from "./fiscal-program.ts";
import { startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000 };

test("an integrated branch declares a sale, keeps selling while the FBR program is down, and catches up", async () => {
  const program = await startFiscalProgramForTest();
  const till = await startTill({ country: "PK" });
  onTestFinished(() => till.stop());
  const { archive, pairingCodes } = till.office;

  const cashier = await Cashier.pairAndSignInAs(till, personWith(till, "brand_admin"), pairingCodes[1]?.code ?? "");

  const first = await cashier.takeOrder("mens");
  const recordOf = ({ id }: { id: string }) => archive.all("fiscal_invoices").find(({ orderId }) => orderId === id);
  const numberAtHeadOffice = (order: { id: string }) =>
    vi.waitUntil(() => fbrNumberOf(recordOf(order) ?? { attempts: [] }), WAIT);
  const fbrNumber = await numberAtHeadOffice(first);
  const receipt = await vi.waitUntil(() => archive.all("payments").find(({ orderId }) => orderId === first.id), WAIT);
  expect(receipt.posFee?.amount).toBe(1);
  expect(program.accepted).toMatchObject([{ fbrNumber, TotalBillAmount: receipt.amount.amount + 1, POSServiceFee: 1 }]);

  await program.stop();
  const second = await cashier.takeOrder("mens");
  await till.page.getByRole("alert").filter({ hasText: "FBR" }).waitFor();

  // A start sweeps at once, which saves waiting for the next sweep.
  await till.quit();
  await program.resume();
  await till.start();
  await numberAtHeadOffice(second);
  expect(program.postedUsins).toEqual([recordOf(first)?.id, recordOf(second)?.id]);
}, 180_000);
