/** A document as some version of its schema stored it. */
export type StoredDocument = Readonly<Record<string, unknown>>;

/**
 * Converts a document from the previous version to the next. It must be pure (no mutation, no clock, no new ids): every
 * till converts its own copy of a replicated document, and the copies must agree.
 *
 * Never edit or renumber a shipped step, because a till that has run it will not run it again.
 */
export type MigrationStep = (document: StoredDocument) => StoredDocument;

/** Maps each target version to the step that reaches it. */
export type MigrationSteps = Readonly<Record<number, MigrationStep>>;

/** The step for a version that every stored document already satisfies. The store skips it. */
export const passThrough: MigrationStep = (document) => document;

/** One step for each version up to `version`: the given ones, and `passThrough` for the rest. */
export const stepsTo = (version: number, converting: MigrationSteps = {}): MigrationSteps => ({
  ...Object.fromEntries(Array.from({ length: version }, (_, index) => [index + 1, passThrough])),
  ...converting,
});

/** Returns a copy without the field. */
export function without(document: StoredDocument, field: string): StoredDocument {
  const copy: Record<string, unknown> = { ...document };
  delete copy[field];
  return copy;
}
