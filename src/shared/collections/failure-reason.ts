/**
 * Truncates a failure's text to fit its field. A document whose reason is too long would be refused, and the failure
 * would go unrecorded.
 */
export function boundedReason(reason: string, maxLength: number): string {
  const cut = reason.slice(0, maxLength);
  // Do not end on half of a surrogate pair.
  return cut.length < reason.length && /[\uD800-\uDBFF]$/.test(cut) ? cut.slice(0, -1) : cut;
}
