import { invoke, log } from "#bridge/page/client.ts";
import type { GoodsSale, ReturnRecord, UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import { type ErrorCode, toAppError } from "#shared/errors.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";

type OnlineRead<Value> =
  | { readonly status: "ok"; readonly value: Value }
  | { readonly status: "offline" }
  | { readonly status: "unavailable"; readonly code: ErrorCode };

export const returnsByOrder = (orderId: string) =>
  readOnline<{ readonly items: readonly ReturnRecord[] }>(
    () => invoke("returns:by-order", { orderId }),
    "returns of an order",
  );

export const goodsSalesOf = (variantId: string) =>
  readOnline<{ readonly items: readonly GoodsSale[] }>(
    () => invoke("returns:goods-sales", { variantId }),
    "goods sales",
  );

export const unlinkedRefundsOn = (businessDate: BusinessDate) =>
  readOnline<{ readonly items: readonly UnlinkedRefundRecord[] }>(
    () => invoke("unlinked-refunds:day", { businessDate }),
    "unlinked refunds of a day",
  );

/** Asks head office once. Never rejects. */
async function readOnline<Value>(read: () => Promise<unknown>, what: string): Promise<OnlineRead<Value>> {
  try {
    return { status: "ok", value: (await read()) as Value };
  } catch (error) {
    const { code } = toAppError(error);
    if (code === "NETWORK_UNAVAILABLE") return { status: "offline" };
    log.warn("returns", `${what} could not be read`, { code });
    return { status: "unavailable", code };
  }
}
