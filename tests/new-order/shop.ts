/*
 * Starts a till for a country, signs a cashier in and hands both to a test, with the head office
 * archive and a reader that totals an order from the archive's own garments and payments.
 */
import { onTestFinished } from "vitest";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { Cashier } from "../cashier.ts";
import { startTill } from "../running-till.ts";

export const SYNCED = { timeout: 60_000, interval: 100 };

export type Shop = Awaited<ReturnType<typeof openShop>>;

export async function openShop(country: CountryCode) {
  const till = await startTill({ country });
  // Registered before the sign-in, so that the till is stopped even if pairing fails.
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  const { archive } = till.office;
  const [brand] = archive.all("brands");
  if (!brand) throw new Error("The sample shop has no brand.");

  /** What head office holds of the order. */
  function booked(order: Order) {
    const garments = archive.all("order_details").filter(({ orderId }) => orderId === order.id);
    const payments = archive.all("payments").filter(({ orderId }) => orderId === order.id);
    // The check above does not narrow `brand` inside a hoisted function, hence the optional
    // access.
    return { garments, payments, totals: orderTotals(order, garments, payments, brand?.currencyCode ?? "IRT") };
  }
  return { till, cashier, t: cashier.t, archive, brand, booked };
}
