import { monotonicFactory } from "ulid";
import { TRACKING_TOKEN_ALPHABET, TRACKING_TOKEN_LENGTH } from "#shared/utils/codes.ts";
import { currentInstant, currentTime } from "#shared/utils/current-time.ts";

declare const kind: unique symbol;
/** A branded string: the compiler keeps it apart from other strings. The casts below check nothing at run time. */
type TextOf<K extends string> = string & { readonly [kind]: K };

export type UserId = TextOf<"user">;
/** An instant as documents store it: ISO 8601, UTC, with milliseconds. */
export type DateString = TextOf<"instant">;

export const asUserId = (text: string) => text as UserId;
export const asDateString = (text: string) => text as DateString;

const nextUlid = monotonicFactory();
const mint = () => nextUlid(currentTime());

/** The id of a new document. Ids sort in the order of their creation, also within one millisecond. */
export const newId = (): string => mint();

/** An idempotency key, by which head office recognises a write that it receives twice. */
export const newClientId = (): string => mint();

export const nowAsDateString = (): DateString => asDateString(currentInstant());

export function mintTrackingToken(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(TRACKING_TOKEN_LENGTH));
  return Array.from(bytes, (byte) => TRACKING_TOKEN_ALPHABET[byte % 32]).join("");
}
