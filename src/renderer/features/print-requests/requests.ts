import type { CompanionPrintMode, PRINT_REQUEST_KINDS } from "#shared/constants/companion.ts";
import type { ErrorCode } from "#shared/errors.ts";
import type { PrintOutcome } from "#ui/features/printing/print-outcome.ts";

export const LOG_SCOPE = "print-request";

/** A paper of an order that somebody asked for on a phone. */
export interface PrintRequest {
  readonly id: string;
  readonly kind: (typeof PRINT_REQUEST_KINDS)[number];
  readonly orderId: string;
  readonly orderDetailId?: string;
  /** How many garments the order must have on this till before it prints. */
  readonly garmentCount?: number;
  readonly returnId?: string;
  readonly requestedByName: string;
  readonly createdAt: string;
}

export interface TagPrintRequest {
  readonly id: string;
  readonly kind: "product_tags";
  readonly tags: readonly { readonly variantId: string; readonly count: number }[];
}

export type AnyPrintRequest = PrintRequest | TagPrintRequest;

export interface RequestPrinter {
  readonly halted: () => boolean;
  readonly takesTags: () => boolean;
  readonly print: (request: PrintRequest) => Promise<PrintOutcome>;
  readonly printTags: (request: TagPrintRequest) => Promise<PrintOutcome>;
}

export type ClaimRefusal = "taken" | "expired" | "gone";

export type RequestResult =
  | { readonly kind: "printed" | ClaimRefusal }
  | { readonly kind: "failed"; readonly code: ErrorCode; readonly reason: string };

export type RequestOutcome = RequestResult & {
  readonly orderId: string;
  readonly requestKind: PrintRequest["kind"];
  /** In milliseconds. */
  readonly at: number;
};

/** What the panel shows. A new object after every change. */
export interface PrintRequestQueue {
  /** Unknown until the first list has been read. */
  readonly mode?: CompanionPrintMode;
  readonly pending: readonly PrintRequest[];
  readonly working: ReadonlySet<string>;
  readonly outcomes: ReadonlyMap<string, RequestOutcome>;
}
