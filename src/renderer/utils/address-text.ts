interface PostalAddress {
  readonly street?: string;
  readonly city?: string;
  readonly province?: string;
}

/** Returns the address as one line, with the comma of its script, or `undefined` when it is empty. */
export function formatPostalAddress(address: PostalAddress | null | undefined): string | undefined {
  const parts = [address?.street, address?.city, address?.province].filter((part): part is string => Boolean(part));
  if (parts.length === 0) return undefined;
  return parts.join(parts.some((part) => ARABIC_SCRIPT_LETTER.test(part)) ? "\u060C " : ", ");
}

const ARABIC_SCRIPT_LETTER = /\p{Script=Arabic}/u;
