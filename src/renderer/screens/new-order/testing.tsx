/*
 * Renders the new-order screen on a test counter's database for tests, and returns the means to
 * drive and inspect it. Stock, a customer and a draft are written first, because the screen is
 * rendered straight after. The promise resolves once the first list or garment choice is shown, so
 * a test can act at once. `scan`, `press` and `click` then send events to the page, while `stored`
 * reads the draft back from the database.
 */
import { act } from "react";
import { useLocation } from "react-router";
import { onTestFinished, vi } from "vitest";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { BARCODE_KINDS } from "#shared/constants/products.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { createDraft, readDraft } from "#ui/db/orders/drafts.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { holdBackGoods } from "#ui/db/testing/late-goods.ts";
import { goodsScanBox } from "#ui/screens/new-order/focus.ts";
import { NewOrderScreen } from "#ui/screens/new-order/NewOrderScreen.tsx";
import { PERSON, renderScreen, WORDS } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

/** Five of each are in stock, at 200. So are five metres of "silk", which has no barcode. */
export const BARCODES = { belt: "2000000000015", cap: "2000000000022" };
export const CUSTOMER_ID = "omid";

/**
 * Writes the router's path and query into the page, where `address` reads them.
 */
function Address() {
  const { pathname, search } = useLocation();
  return <data id="address" value={pathname + search} />;
}

/** The screen opens on the branch's empty draft, which holds `left`. Late goods are loaded by `loadGoods`. */
export async function openScreen(
  businessLine: BusinessLine,
  left: Partial<OrderDraft> = {},
  can: SessionValue["can"] = () => true,
  areGoodsLate = false,
) {
  const counter = await openTestCounter();
  const { database, context, stock } = counter;
  const { brandId, storeId, deviceId } = context;
  await database.stores.upsert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
  await database.customers.insert(documentFor("customers", { id: CUSTOMER_ID, brandId, deletedAt: "" }));
  await stock("silk", 5, {}, { sku: "SILK" });
  // Sold by the piece, so a scan adds one at once. A product in another unit opens the length
  // dialog instead.
  for (const [id, value] of Object.entries(BARCODES)) {
    await stock(id, 5, { unit: "pcs", quantityPrecision: 0 }, { barcodes: [{ kind: BARCODE_KINDS[0], value }] });
  }
  // `left` is spread last, so it wins over both the new draft's own values and `businessLine`.
  const { id } = await database.order_drafts.upsert({
    ...(await createDraft(database, context)),
    businessLine,
    ...left,
  });
  const loadGoods = areGoodsLate ? holdBackGoods(database) : () => {};
  const session = { user: { userId: "u", name: "Ali" }, activeStoreId: storeId } as SessionValue["session"];
  const terminal = { brandId, storeId, deviceId, promisedDeliveryOffsetDays: 3 };
  const open = () =>
    renderScreen(
      <>
        <NewOrderScreen />
        <Address />
      </>,
      { database, terminal, session: { session, can, user: { ...PERSON, brandId, storeIds: [storeId] } } },
    );
  // Reassigned by `reopen`. The clean-up and `click` read it when they run, so they reach the
  // latest rendering.
  let rendered = open();
  const { container } = rendered;
  onTestFinished(() => rendered.remove());
  /** As after a restart of the till. */
  function reopen() {
    rendered.remove();
    rendered = open();
  }

  /** Dialogs included. */
  const listed = areGoodsLate ? WORDS.goodsPriceNote : "belt";
  await untilShown(businessLine === "retail" ? listed : WORDS.orderPickGarment);
  const scanBox = () => goodsScanBox() as HTMLInputElement;
  const press = (key: string, target: Element = container) =>
    act(() => void target.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true })));
  // The code goes behind what the box already holds: with 12 in the box, a scan of 34 presses
  // Enter on 1234.
  function scan(code: string) {
    typeInto(scanBox(), scanBox().value + code);
    press("Enter", scanBox());
  }

  /** Waits for the control. While a dialog is open, it must be in there. */
  async function click(text: string) {
    // Disabled buttons are passed over, so this also waits for a button to become enabled. The
    // text may be any part of the label or content, and the first match in page order is clicked.
    const control = await vi.waitUntil(() =>
      [...(dialog() ?? rendered.container).querySelectorAll<HTMLElement>("button:not([disabled]), label")].find((one) =>
        `${one.getAttribute("aria-label")} ${one.textContent}`.includes(text),
      ),
    );
    act(() => control.click());
  }
  const address = () => container.querySelector("#address")?.getAttribute("value");
  const stored = () => readDraft(database, id);
  return { ...counter, loadGoods, draftId: id, container, reopen, scanBox, scan, press, click, address, stored };
}

export const dialog = () => document.querySelector("[role=dialog]");
