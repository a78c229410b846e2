import { MAX_TAG_LENGTH, MAX_TAGS_PER_CUSTOMER } from "#shared/constants/messaging.ts";
import { appError } from "#shared/errors.ts";

/** Removes duplicates, keeping the first spelling, and drops tags that are too long. */
export function normalizeTags(typed: readonly string[]): readonly string[] {
  const tags = new Map<string, string>();
  for (const text of typed) {
    const tag = normalizeTag(text);
    const key = tag?.toLocaleLowerCase("en");
    if (tag !== undefined && key !== undefined && !tags.has(key)) tags.set(key, tag);
  }
  if (tags.size > MAX_TAGS_PER_CUSTOMER) {
    throw appError("VALIDATION_FAILED", `A customer carries at most ${MAX_TAGS_PER_CUSTOMER} tags.`, {
      field: "tags",
      constraint: "too_many",
    });
  }
  return [...tags.values()];
}

export function normalizeTag(text: string): string | undefined {
  const tag = text.normalize("NFC").trim().replace(/\s+/g, " ");
  return tag === "" || tag.length > MAX_TAG_LENGTH ? undefined : tag;
}
