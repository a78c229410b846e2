import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { BARCODE_KINDS } from "#shared/constants/products.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { shiftDays, todayBusinessDate } from "#ui/components/dates.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { createDraft, readDraft } from "#ui/db/orders/drafts.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { ageLabel } from "#ui/screens/new-order/age-label.ts";
import { NewOrderScreen } from "#ui/screens/new-order/NewOrderScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

const TODAY = todayBusinessDate(tradingZoneFor("IR", undefined, undefined));
const BARCODES = { belt: "2000000000015", cap: "2000000000022" };

/** The screen opens on the branch's empty draft, which holds `left`. */
async function openScreen(businessLine: BusinessLine, left: Partial<OrderDraft> = {}) {
  const { database, context, stock } = await openTestCounter();
  const { brandId, storeId } = context;
  await database.stores.upsert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
  for (const [id, value] of Object.entries(BARCODES)) {
    await stock(id, 5, { unit: "pcs", quantityPrecision: 0 }, { barcodes: [{ kind: BARCODE_KINDS[0], value }] });
  }
  const { id } = await database.order_drafts.upsert({
    ...(await createDraft(database, context)),
    businessLine,
    ...left,
  });
  const session = { user: { userId: "u", name: "Ali" }, activeStoreId: storeId } as SessionValue["session"];
  const terminal = { brandId, storeId, promisedDeliveryOffsetDays: 3 };
  const { container, remove } = renderScreen(<NewOrderScreen />, { database, terminal, session: { session } });
  onTestFinished(remove);

  const sees = (text: string) => vi.waitFor(() => expect(container.textContent).toContain(text));
  await sees(businessLine === "retail" ? "belt" : WORDS.orderPickGarment);
  const scanBox = () => container.querySelector("#goods-scan-box input") as HTMLInputElement;
  const press = (key: string, target: Element = container) =>
    act(() => void target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true })));
  function scan(code: string) {
    typeInto(scanBox(), scanBox().value + code);
    press("Enter", scanBox());
  }
  const click = (text: string) =>
    act(() => [...container.querySelectorAll("button")].find((button) => button.textContent.includes(text))?.click());
  return { database, container, sees, scanBox, scan, press, click, stored: () => readDraft(database, id) };
}

test("no scan is lost while the store does not answer, and F10 judges the order with all of them", async () => {
  const { database, sees, scan, press, stored } = await openScreen("retail");
  let answer: (() => void) | undefined;
  const answered = new Promise<void>((resolve) => (answer = resolve));
  const write = database.write.bind(database);
  vi.spyOn(database, "write").mockImplementation(async (...call) => answered.then(() => write(...call)));

  for (const code of [...Array<string>(6).fill(BARCODES.belt), BARCODES.cap]) scan(code);
  press("F10");
  answer?.();

  await sees(WORDS.goodsBlockedFooterOne);
  await vi.waitFor(() => expect(document.activeElement?.getAttribute("data-state")).toBe("blocked"));
  expect((await stored()).garments.map(({ goods }) => [goods?.variantId, goods?.quantity])).toEqual([
    ["belt", 6],
    ["cap", 1],
  ]);
});

test("a scan that cannot be written says so and is back in the box", async () => {
  const { database, sees, scanBox, scan, stored } = await openScreen("retail");
  scan(BARCODES.cap);
  await sees(WORDS.goodsLeftAfter.replace("{qty}", "4"));
  vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk is full."));
  scan(BARCODES.belt);
  await sees(WORDS.errorUnexpected);
  expect(scanBox().value).toBe(BARCODES.belt);
  expect((await stored()).garments).toHaveLength(1);
});

test("an empty order left over from an earlier day gets today's promise", async () => {
  const day = shiftDays(TODAY, -5);
  const { stored } = await openScreen("mens", {
    promisedDeliveryDate: shiftDays(day, 3),
    updatedAt: `${day}T10:00:00.000Z`,
  });
  expect((await stored()).promisedDeliveryDate).toBe(shiftDays(TODAY, 3));
});

test("a garment that is added after the trial day was set has the trial too", async () => {
  const trialDate = shiftDays(TODAY, 2);
  const { click, stored } = await openScreen("mens", { trialDate });
  click(WORDS.orderAddGarment);
  await vi.waitFor(async () => expect((await stored()).garments).toMatchObject([{ trialDate }]));
});

test("an order on a line that head office has switched off meanwhile is stopped before any money is taken", async () => {
  const { database, sees, scan, press } = await openScreen("retail");
  scan(BARCODES.cap);
  await act(() => database.brands.modify("brand", (brand) => ({ ...brand, enabledBusinessLines: ["mens"] })));
  press("F10");
  await sees(WORDS.orderLineSwitchedOff);
  expect(document.querySelector("[role=dialog]")).toBeNull();
});

test("a refused take says why until the order changes", async () => {
  const { container, sees, scan, press } = await openScreen("retail", { discountAmount: 201 });
  scan(BARCODES.cap);
  press("F10");
  const notices = () => [...container.querySelectorAll("[role=status]")].map((one) => one.textContent).join();
  await vi.waitFor(() => expect(notices()).toContain(WORDS.orderDiscountTooBig));
  scan(BARCODES.cap);
  await vi.waitFor(() => expect(container.textContent).not.toContain(WORDS.orderDiscountTooBig));
  press("F10");
  await sees(WORDS.orderCustomerRequired);
});

test.each([
  [-5, WORDS.orderAgeJustNow],
  [59, `59 ${WORDS.orderAgeMinutesShort}`],
  [60, `1 ${WORDS.orderAgeHoursShort}`],
  [1439, `23 ${WORDS.orderAgeHoursShort}`],
  [1440, `1 ${WORDS.orderAgeDaysShort}`],
])("an order parked %i minutes ago reads %s", (minutes, label) => {
  expect(ageLabel({ updatedAt: new Date(0).toISOString() }, WORDS, minutes * 60_000)).toBe(label);
});
