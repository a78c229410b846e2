import type { CollectionName } from "#shared/constants/collections.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/** The number sequences that a terminal issues to people, and where the numbers it issued are stored. */
export const DEVICE_COUNTER_SOURCES = {
  lastIssuedOrderNumber: { collection: "orders", numberField: "orderNumber" },
  lastIssuedPaymentNumber: { collection: "payments", numberField: "paymentNumber" },
  lastIssuedCustomerNumber: { collection: "customers", numberField: "customerNumber" },
  lastIssuedDesignerPayoutNumber: { collection: "designer_payments", numberField: "payoutNumber" },
} as const satisfies Record<string, { collection: CollectionName; numberField: string }>;
export type DeviceCounterName = keyof typeof DEVICE_COUNTER_SOURCES;

export const DEVICE_COUNTER_NAMES = keysOf(DEVICE_COUNTER_SOURCES);

/** The last numbers that a terminal has issued. */
export type LastNumbers = Readonly<Partial<Record<DeviceCounterName, number>>>;
