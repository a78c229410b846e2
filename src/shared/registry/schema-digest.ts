import type { CollectionSchema } from "#shared/schema/fragment.ts";

/**
 * A short hash of the schema that ignores the order of its members and is stable across runs and builds. It detects
 * changes, but is not cryptographic.
 */
export const schemaDigest = (schema: CollectionSchema): string => digestOf(schema);

/** The same for any plain data, without the members that `isLeftOut`. */
export const digestOf = (value: object, isLeftOut?: IsLeftOut): string => hash64(sortedJson(value, isLeftOut));

type IsLeftOut = (key: string, value: unknown) => boolean;

/** Equal data give equal texts, whatever the order of their members. */
export function sortedJson(value: object, isLeftOut: IsLeftOut = () => false): string {
  function sortedMembers(_key: string, member: unknown): unknown {
    if (typeof member !== "object" || member === null || Array.isArray(member)) return member;
    const members = Object.entries(member).filter(([key, one]) => !isLeftOut(key, one));
    return Object.fromEntries(members.sort(([a], [b]) => (a < b ? -1 : 1)));
  }
  return JSON.stringify(value, sortedMembers);
}

/** Two 32-bit lanes with multipliers of their own, mixed into each other at the end. */
function hash64(text: string): string {
  let low = 0x811c9dc5;
  let high = 0x9e3779b9;
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    low = Math.imul(low ^ unit, 0x01000193);
    high = Math.imul(high ^ unit, 0x5bd1e995);
    high ^= high >>> 15;
  }
  low = Math.imul(low ^ (high >>> 16), 0x85ebca6b);
  high = Math.imul(high ^ (low >>> 13), 0xc2b2ae35);
  return [high, low].map((lane) => (lane >>> 0).toString(16).padStart(8, "0")).join("");
}
