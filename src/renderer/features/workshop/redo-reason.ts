/*
 * Chooses the wording for a redo reason; the maker's name goes into both fixed sentences, never
 * into the "other" one.
 */
import type { RedoReason } from "#shared/constants/catalogue.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** Returns why somebody other than the maker fixed a fault. */
export function redoReasonText(
  reason: RedoReason | undefined,
  note: string | undefined,
  makerName: string,
  t: Strings,
): string {
  if (!reason) return "";
  // A note of only spaces trims to nothing, so `||` falls back too.
  if (reason === "other") return note?.trim() || t.faultReasonOther;
  return fill(reason === "left" ? t.faultReasonLeft : t.faultReasonCannot, { name: makerName });
}
