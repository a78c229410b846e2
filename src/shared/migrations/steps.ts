/** A document as some version of its schema stored it. */
export type StoredDocument = Readonly<Record<string, unknown>>;

/**
 * Takes a document of the previous version to the next. It never changes what it is given and looks at nothing else
 * (no clock, no fresh id): every till converts its own copy of a replicated document, and the copies must agree.
 *
 * A shipped step is never edited or renumbered, since a till that has run it will not run it again.
 */
export type MigrationStep = (document: StoredDocument) => StoredDocument;

/** Target version to the step that reaches it. */
export type MigrationSteps = Readonly<Record<number, MigrationStep>>;

/** The step of a version that every stored document already satisfies. The store skips runs of it. */
export const passThrough: MigrationStep = (document) => document;

/** One step for each version up to `version`: the given ones, and `passThrough` for the rest. */
export const stepsTo = (version: number, converting: MigrationSteps = {}): MigrationSteps => ({
  ...Object.fromEntries(Array.from({ length: version }, (_, index) => [index + 1, passThrough])),
  ...converting,
});

/** A copy that lacks one field. */
export function without(document: StoredDocument, field: string): StoredDocument {
  const copy: Record<string, unknown> = { ...document };
  delete copy[field];
  return copy;
}
