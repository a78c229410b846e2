import { monotonicFactory } from "ulid";
import { TRACKING_TOKEN_ALPHABET, TRACKING_TOKEN_LENGTH } from "#shared/utils/codes.ts";

declare const kind: unique symbol;
/** A text of one kind, so that a store's id cannot be passed for a brand's. The casts below check nothing. */
export type TextOf<K extends string> = string & { readonly [kind]: K };

const cast =
  <K extends string>() =>
  (text: string): TextOf<K> =>
    text as TextOf<K>;

export const asBrandId = cast<"brand">();
export const asStoreId = cast<"store">();
export const asUserId = cast<"user">();
export const asUserCredentialId = cast<"user credential">();
export const asCustomerId = cast<"customer">();
export const asCustomerProfileId = cast<"customer profile">();
export const asDeviceId = cast<"device">();
export const asOrderId = cast<"order">();
export const asOrderDetailId = cast<"order detail">();
export const asGarmentDesignId = cast<"garment design">();
export const asPaymentId = cast<"payment">();
export const asDayClosingId = cast<"day closing">();
export const asShelfId = cast<"shelf">();
export const asDesignerAssignmentId = cast<"designer assignment">();
export const asDesignerPaymentId = cast<"designer payment">();
export const asDesignerPayCorrectionId = cast<"designer pay correction">();
export const asProductVariantId = cast<"product variant">();
export const asStockMovementId = cast<"stock movement">();
export const asAttributeFieldId = cast<"attribute field">();
export const asAttributeOptionId = cast<"attribute option">();
export const asDateString = cast<"instant">();

export type UserId = ReturnType<typeof asUserId>;
/** An instant as documents keep it: ISO 8601, UTC, with milliseconds. */
export type DateString = ReturnType<typeof asDateString>;

const mint = monotonicFactory();

/** For a new document. Ids sort in the order in which they were minted, also within a millisecond. */
export const newId = (): string => mint();

/** For the key by which head office knows an act that it is sent twice. */
export const newClientId = (): string => mint();

export const nowAsDateString = (): DateString => asDateString(new Date().toISOString());

export function mintTrackingToken(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(TRACKING_TOKEN_LENGTH));
  return Array.from(bytes, (byte) => TRACKING_TOKEN_ALPHABET[byte % 32]).join("");
}
