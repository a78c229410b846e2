import { useEffect, useState, useSyncExternalStore } from "react";
import { useSearchParams } from "react-router";
import { isTypedCode, parseOrderNumber } from "#shared/business/orders/order-number.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { getReplicationStatus, subscribeToReplicationStatus } from "#ui/db/replication/replication.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";

/* A link or a search term can name one garment of an order, which is then marked and scrolled to. */

const GARMENT_PARAM = "garment";

const isGarmentNumber = (number: number): boolean => Number.isInteger(number) && number >= 1 && number <= 999;

export const garmentAnchorId = (garmentId: string): string => `garment-${garmentId}`;
export const previewGarmentAnchorId = (garmentId: string): string => `preview-garment-${garmentId}`;

export function ticketHref(orderId: string, detailNumber?: number): string {
  const path = pathTo(ROUTES.orderSummary, { orderId });
  return detailNumber === undefined ? path : `${path}?${GARMENT_PARAM}=${String(detailNumber).padStart(2, "0")}`;
}

const parseGarmentParam = (value: string | null): number | undefined =>
  value !== null && /^\d{1,3}$/.test(value) && isGarmentNumber(Number(value)) ? Number(value) : undefined;

/** "arriving": the garment may still be on its way from head office. */
export function garmentFound(
  detailNumber: number | undefined,
  garments: readonly Pick<OrderDetail, "detailNumber">[],
  detailsReady: boolean,
): "none" | "no_such" | "found" | "arriving" {
  if (detailNumber === undefined) return "none";
  if (!isGarmentNumber(detailNumber)) return "no_such";
  if (garments.some((garment) => garment.detailNumber === detailNumber)) return "found";
  return garments.length === 0 || !detailsReady ? "arriving" : "no_such";
}

/** The garment number in the term, when the term is a number of this very order. */
export function termNamesGarment(term: string, order: Pick<Order, "deviceCode" | "orderNumber">): number | undefined {
  const { deviceCode = "", orderNumber, detailNumber } = parseOrderNumber(term) ?? {};
  if (!isTypedCode(deviceCode, order.deviceCode) || orderNumber !== order.orderNumber) return undefined;
  return detailNumber !== undefined && isGarmentNumber(detailNumber) ? detailNumber : undefined;
}

/** Whether garments have been pulled in full, so that one which is not here does not exist. */
export const useDetailsReady = (): boolean =>
  useSyncExternalStore(subscribeToReplicationStatus, () => getReplicationStatus().ready.has("order_details"));

/**
 * Removes the garment from the URL, and marks it until the next click or key. Key the calling component by its order.
 */
export function useGarmentMark(garments: readonly OrderDetail[]) {
  const [params, setParams] = useSearchParams();
  const param = params.get(GARMENT_PARAM);
  const [request, setRequest] = useState({ param, wanted: parseGarmentParam(param), hasActed: false });
  if (param !== request.param) {
    setRequest(param === null ? { ...request, param } : { param, wanted: parseGarmentParam(param), hasActed: false });
  }
  const { wanted, hasActed } = request;

  useEffect(() => {
    if (param === null) return;
    setParams((current) => [...current].filter(([name]) => name !== GARMENT_PARAM), { replace: true });
  }, [param, setParams]);

  useEffect(() => {
    if (wanted === undefined || hasActed) return undefined;
    const listening = new AbortController();
    const act = () => setRequest((current) => ({ ...current, hasActed: true }));
    for (const type of ["click", "keydown"])
      window.addEventListener(type, act, { capture: true, signal: listening.signal });
    return () => listening.abort();
  }, [wanted, hasActed]);

  const markedId = hasActed ? undefined : garments.find(({ detailNumber }) => detailNumber === wanted)?.id;
  useScrollTo(markedId && garmentAnchorId(markedId));
  return { wanted, markedId };
}

export function useScrollTo(elementId: string | undefined): void {
  useEffect(() => {
    if (elementId) document.getElementById(elementId)?.scrollIntoView({ block: "center" });
  }, [elementId]);
}
