import type { PrintRequestKind, CompanionPrintMode } from "#shared/constants/companion.ts";

/** Head office's private records, which do not replicate. */
export interface OwnRecords {
  readonly office: OfficeRecord;
  readonly pairing_codes: PairingCode;
  readonly device_tokens: DeviceToken;
  readonly print_requests: PrintRequestRecord;
  readonly alert_readers: AlertReader;
  readonly alert_reviews: AlertReview;
  readonly returns: Stored;
  readonly unlinked_refunds: Stored & { readonly storeId: string; readonly businessDate: string };
}

export const OFFICE_ID = "office";

interface OfficeRecord {
  readonly id: typeof OFFICE_ID;
  /** The secret on which the brand's password hashes depend. */
  readonly pepper: string;
  /** PEM. Signs the installers of the update feed. */
  readonly releaseKey: string;
  readonly printMode: CompanionPrintMode;
}

interface PairingCode {
  /** The code itself. */
  readonly id: string;
  readonly storeId: string;
}

interface DeviceToken {
  /** The token itself. */
  readonly id: string;
  readonly deviceId: string;
}

export interface PrintRequestRecord {
  readonly id: string;
  readonly storeId: string;
  readonly request:
    | {
        readonly kind: PrintRequestKind;
        readonly orderId: string;
        readonly orderDetailId?: string | undefined;
        readonly garmentCount?: number | undefined;
        readonly returnId?: string | undefined;
        readonly requestedByName: string;
        readonly createdAt: string;
      }
    | {
        readonly kind: "product_tags";
        readonly tags: readonly { readonly variantId: string; readonly count: number }[];
      };
  readonly createdAt: string;
  readonly status: "pending" | "claimed" | "done";
  readonly claimedBy?: string;
  readonly result?: unknown;
}

interface AlertReader {
  /** The person's user id. */
  readonly id: string;
  readonly seenAt: string;
  readonly readAt: Readonly<Record<string, string>>;
  readonly archived: readonly string[];
}

interface AlertReview {
  /** The alert's id. */
  readonly id: string;
  readonly reviewedAt: string;
  readonly reviewedById: string;
  readonly reviewedByName: string;
}

/** The response to repeat, under the idempotency key that the terminal sent. */
interface Stored {
  readonly id: string;
  readonly record: Readonly<Record<string, unknown>>;
}
