import { CUSTOMER_BOX_ID } from "#ui/features/customers/CustomerPicker.tsx";
import { goodsLineAnchorId } from "#ui/features/goods/line-texts.tsx";
import { ADD_GARMENT_ID } from "#ui/features/order-rail/GarmentList.tsx";

export const SCAN_BOX_ID = "goods-scan-box";
export const LINE_SELECT_ID = "order-business-line";
export const TAKE_BUTTON_ID = "order-take";

const byId = (id: string) => document.getElementById(id);
const enabled = (id: string) => (byId(id)?.matches(":disabled") ? null : byId(id));

export const goodsScanBox = () => byId(SCAN_BOX_ID)?.querySelector("input") ?? null;

/** On the next frame, when what has just been decided is on screen. */
const focusSoon = (find: () => HTMLElement | null) => void requestAnimationFrame(() => find()?.focus());

export const focusGoodsScan = (): void => focusSoon(goodsScanBox);
export const focusCustomerBox = (): void => focusSoon(() => byId(CUSTOMER_BOX_ID));
export const focusLineSelect = (): void => focusSoon(() => byId(LINE_SELECT_ID));

/** Where the work on an order begins: a scanner needs its box, any other order its customer. */
export const focusOrderStart = (): void =>
  focusSoon(() => goodsScanBox() ?? byId(CUSTOMER_BOX_ID) ?? enabled(ADD_GARMENT_ID) ?? byId(TAKE_BUTTON_ID));

/** The next thing that the order lacks once it has its customer. */
export const focusAfterCustomer = (hasLine: boolean, hasLines: boolean): void =>
  focusSoon(() => {
    if (!hasLine) return byId(LINE_SELECT_ID);
    return goodsScanBox() ?? (hasLines ? null : enabled(ADD_GARMENT_ID)) ?? byId(TAKE_BUTTON_ID);
  });

export const revealGoodsLine = (lineId: string): void =>
  void requestAnimationFrame(() => byId(goodsLineAnchorId(lineId))?.scrollIntoView({ block: "nearest" }));

export function goToGoodsLine(lineId: string): void {
  revealGoodsLine(lineId);
  focusSoon(() => byId(goodsLineAnchorId(lineId)));
}
