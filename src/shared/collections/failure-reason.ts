/**
 * A failure's text, cut to what the field that keeps it can hold. Texts come from anywhere, and a document whose reason
 * is too long would be refused: the failure would then go unrecorded.
 */
export function boundedReason(reason: string, maxLength: number): string {
  const cut = reason.slice(0, maxLength);
  // Half of a character that takes two units is no character.
  return cut.length < reason.length && /[\uD800-\uDBFF]$/.test(cut) ? cut.slice(0, -1) : cut;
}
