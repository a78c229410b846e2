/**
 * The public page on which a customer follows an order.
 *
 * @throws unless the base is an https address without query or fragment.
 */
export function buildOrderTrackingUrl(base: string, token: string): string {
  if (!/^https:\/\/[^\s/?#]+[^\s?#]*$/i.test(base)) throw new RangeError(`No tracking link can be built on ${base}.`);
  return `${base.replace(/\/+$/, "")}/${token}`;
}
