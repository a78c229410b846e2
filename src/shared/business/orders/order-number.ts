import { appError } from "#shared/errors.ts";
import { foldDigitsToAscii, withoutDirectionMarks } from "#shared/utils/text-folding.ts";

/** The parts of a printed order number; with a detail number it names one garment of the order. */
export interface OrderNumberParts {
  readonly deviceCode: string;
  readonly orderNumber: number;
  readonly detailNumber?: number;
}

/** `T3-0046`, or `T3-0046-2` for a garment. Also the text of the barcodes on receipts, work tickets, tags and slips. */
export function formatOrderNumber({ deviceCode, orderNumber, detailNumber }: OrderNumberParts): string {
  const number = numberOfDevice(deviceCode, orderNumber);
  return detailNumber === undefined ? number : `${number}-${detailNumber}`;
}

/** `T3-0046-2`. */
export const formatGarmentNumber = ({
  order,
  garment,
}: {
  readonly order: OrderNumberParts;
  readonly garment: { readonly detailNumber: number };
}): string => formatOrderNumber({ ...order, detailNumber: garment.detailNumber });

/** Also the number of fiscal invoices, so its form can never change. */
export const formatReceiptNumber = (payment: { readonly deviceCode: string; readonly paymentNumber: number }): string =>
  numberOfDevice(payment.deviceCode, payment.paymentNumber);

export const formatCustomerNumber = (customer: {
  readonly deviceCode: string;
  readonly customerNumber: number;
}): string => `${customer.deviceCode}-${customer.customerNumber}`;

export const formatPayoutNumber = (payout: { readonly deviceCode: string; readonly payoutNumber: number }): string =>
  `${payout.deviceCode}-${payout.payoutNumber}`;

/**
 * Parses a typed or scanned order or garment number. Returns `undefined` for any other text. The device code is as typed:
 * compare it with `isTypedCode`.
 */
export function parseOrderNumber(term: string): OrderNumberParts | undefined {
  const typed = foldDigitsToAscii(withoutDirectionMarks(term)).trim().toUpperCase();
  const [, deviceCode, order, detail] = ORDER_NUMBER.exec(typed) ?? [];
  if (deviceCode === undefined || HYPHENATED_PHONE.test(typed)) return undefined;
  return {
    deviceCode,
    orderNumber: Number(order),
    ...(detail === undefined ? {} : { detailNumber: Number(detail) }),
  };
}

/** Longer numbers would not be read exactly. */
const ORDER_NUMBER = /^([\p{L}\d]+)-(\d{1,15})(?:-(\d{1,15}))?$/u;

/**
 * Whether the parsed code can be this device's. The keys of `T6` type `ٹ۶` or `ف۶` on an Urdu or Persian keyboard, of which
 * there are many layouts: such a letter can be any Latin one.
 */
export function isTypedCode(typed: string, deviceCode: string): boolean {
  const letters = typed.replace(/[^A-Z0-9]/gu, "[A-Z]");
  return new RegExp(`^${letters}$`).test(deviceCode.toUpperCase());
}

/** `0300-1234567` or `555-123-4567`: no terminal has taken a million orders, and no order has a thousand garments. */
const HYPHENATED_PHONE = /^\d+-(?:\d{7,}|\d+-\d{4,})$/;

/** Without its device code, the number could belong to any terminal. */
function numberOfDevice(deviceCode: string, number: number): string {
  if (deviceCode.trim() === "") {
    throw appError("INVALID_DEVICE_CODE", `Number ${number} cannot be printed without the code of its terminal.`);
  }
  return `${deviceCode}-${String(number).padStart(4, "0")}`;
}
