import { hasArabicScript } from "#shared/utils/bidi.ts";

interface PostalAddress {
  readonly street?: string;
  readonly city?: string;
  readonly province?: string;
}

/** Returns the address as one line, with the comma of its script, or `undefined` when it is empty. */
export function formatPostalAddress(address: PostalAddress | null | undefined): string | undefined {
  const parts = [address?.street, address?.city, address?.province].filter((part): part is string => Boolean(part));
  if (parts.length === 0) return undefined;
  return parts.join(parts.some(hasArabicScript) ? "\u060C " : ", ");
}
