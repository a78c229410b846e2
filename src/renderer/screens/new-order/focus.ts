import { useEffect, useLayoutEffect, useState } from "react";
import { openModal } from "#ui/components/focus/open-modal.ts";
import { ARCHIVED_CUSTOMER_ID } from "#ui/features/customers/ArchivedCustomer.tsx";
import { CUSTOMER_BOX_ID } from "#ui/features/customers/CustomerPicker.tsx";
import { goodsLineAnchorId } from "#ui/features/goods/line-texts.tsx";
import { ADD_GARMENT_ID } from "#ui/features/order-rail/GarmentList.tsx";

export const SCAN_BOX_ID = "goods-scan-box";
export const DISCOUNT_ID = "order-discount";
export const PROMISED_DAY_ID = "order-promised-day";
export const LINE_SELECT_ID = "order-business-line";
export const TAKE_BUTTON_ID = "order-take";

const byId = (id: string) => document.getElementById(id);
const enabled = (id: string) => (byId(id)?.matches(":disabled") ? null : byId(id));

export const goodsScanBox = () => byId(SCAN_BOX_ID)?.querySelector("input") ?? null;

/** `null` while the target cannot take the focus yet. */
type FindTarget = () => HTMLElement | null;

/** No garment can be added until the form of a business line that was just chosen has been read. */
const FRAMES_TO_WAIT = 20;

interface FocusRequest {
  readonly find: FindTarget;
}

let requestFocus: ((request: FocusRequest | undefined) => void) | undefined;

/**
 * Performs the focus moves below; the screen calls it once. A move is rendered together with the state that was set
 * with it, because on a busy machine the next frame can come before React has rendered the target.
 */
export function useFocusMoves(): void {
  const [request, setRequest] = useState<FocusRequest>();
  useLayoutEffect(() => {
    requestFocus = setRequest;
    return () => {
      requestFocus = undefined;
    };
  }, []);
  useEffect(() => {
    if (!request) return undefined;
    let frame = 0;
    // One frame more, so that a dialog that has just closed does not take the focus back. One that has opened by then
    // keeps the focus, or its keys would go to the page behind it.
    const moveInNextFrame = (triesLeft: number) => {
      frame = requestAnimationFrame(() => {
        if (openModal()) return;
        const target = request.find();
        // Somebody who has begun to type elsewhere meanwhile stays there.
        const isTyping = document.activeElement?.matches("input, textarea");
        if (target) target.focus();
        else if (triesLeft > 0 && !isTyping) moveInNextFrame(triesLeft - 1);
      });
    };
    moveInNextFrame(FRAMES_TO_WAIT);
    return () => cancelAnimationFrame(frame);
  }, [request]);
}

const focusSoon = (find: FindTarget) => requestFocus?.({ find });

/** For a focus that another component moves: an earlier move must not come after it. */
export const dropFocusMove = (): void => requestFocus?.(undefined);

export const focusGoodsScan = (): void => focusSoon(goodsScanBox);
export const focusCustomerBox = (): void => focusSoon(() => byId(CUSTOMER_BOX_ID) ?? byId(ARCHIVED_CUSTOMER_ID));
export const focusAddGarment = (): void => focusSoon(() => enabled(ADD_GARMENT_ID));
/** Unfolds the order's details first. */
export const focusDetail = (id: typeof DISCOUNT_ID | typeof PROMISED_DAY_ID): void =>
  focusSoon(() => {
    const detail = byId(id);
    detail?.closest("details")?.setAttribute("open", "");
    return detail?.querySelector<HTMLElement>("input, button") ?? null;
  });
export const focusLineSelect = (): void => focusSoon(() => byId(LINE_SELECT_ID));

const firstField = () => goodsScanBox() ?? enabled(CUSTOMER_BOX_ID);
const openGarment = () => document.querySelector<HTMLElement>("[data-order-rail] [aria-current=true]");

/**
 * Focuses the start of an order: the scan box if it has one, otherwise the customer, the open garment or the business line.
 * Enter changes nothing there: on the button that takes the order, a double press would also confirm the payment.
 */
export const focusOrderStart = (): void => focusSoon(() => firstField() ?? openGarment() ?? enabled(LINE_SELECT_ID));

/** After the payment dialog. Only the next order still asks for its customer; on the same one the focus goes back. */
export const focusAfterPayment = (): HTMLElement | null | true => (byId(CUSTOMER_BOX_ID) ? firstField() : true);

/** The next thing that the order lacks once it has its customer. */
export const focusAfterCustomer = (hasLine: boolean, hasLines: boolean): void =>
  focusSoon(() => {
    if (!hasLine) return byId(LINE_SELECT_ID);
    return goodsScanBox() ?? (hasLines ? null : enabled(ADD_GARMENT_ID)) ?? byId(TAKE_BUTTON_ID);
  });

/** A `ref` for what is to be seen from its start as soon as it is there. */
export const scrollToStart = (element: HTMLElement | null): void => element?.scrollIntoView();

/** Its end, where the note and the approval stand, when there is no room for all of it. */
export const revealGoodsLine = (lineId: string): void =>
  void requestAnimationFrame(() => byId(goodsLineAnchorId(lineId))?.scrollIntoView({ block: "end" }));

export function goToGoodsLine(lineId: string): void {
  revealGoodsLine(lineId);
  focusSoon(() => {
    const line = byId(goodsLineAnchorId(lineId));
    return line?.querySelector<HTMLElement>("input[aria-invalid=true]") ?? line;
  });
}
