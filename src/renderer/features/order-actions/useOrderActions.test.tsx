/*
 * Runs `useOrderActions` inside a rendered screen against a test database, and checks what
 * `collect` returns and what the ledger then holds.
 */
import { act } from "react";
import { expect, test, vi } from "vitest";
import { openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { type OrderActions, useOrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { PERSON, renderScreen, sessionOf, WORDS } from "#ui/screens/testing.tsx";

test("collecting distinguishes a refusal, a partial save and a full one, and takes one payment at a time", async () => {
  const { database, context, ledger } = await openCashDesk(1000);
  const { brandId, storeId, deviceId } = context;
  // Receives the actions of each render that has a brand, so the test can call them from outside
  // the component.
  const seen = vi.fn<(actions: OrderActions) => void>();
  function Screen() {
    const actions = useOrderActions();
    if (useBrand()) seen(actions);
    return null;
  }
  const session = sessionOf({ ...PERSON, brandId, storeIds: [storeId] }, storeId);
  renderScreen(<Screen />, { database, terminal: { brandId, storeId, deviceId }, session });
  const [{ collect }] = await vi.waitUntil(() => seen.mock.lastCall);
  const pay = (...rows: Parameters<typeof collect>[1]) => act(() => collect("order", rows));

  expect(await pay()).toEqual({ kind: "failed", message: WORDS.errorValidationFailed });
  const card = tender("card", 100);
  // Both calls start before React renders again, so `saving` could not stop the second one. It is
  // refused at once, and the first is written.
  const twice = await act(() => Promise.all([collect("order", [card]), collect("order", [tender("card", 100)])]));
  expect(twice).toEqual([{ kind: "written" }, { kind: "failed", message: WORDS.errorUnexpected }]);
  expect(await pay(card)).toEqual({ kind: "failed", message: WORDS.errorDuplicate });
  expect(await pay(tender("cash", 200), card)).toMatchObject({ kind: "partial" });
  // The card payment counts once and the refused duplicates add nothing: 1000 − 100 − 200 = 700.
  expect((await ledger()).balanceDue).toBe(700);
});
