import { sameJson } from "#ui/db/store/plain.ts";
import type { PlainDocument } from "#ui/db/store/record.ts";

/** A document as it is replicated. `_deleted` is true once it has been removed for good. */
export type State = PlainDocument & {
  readonly updatedAt?: string;
  readonly version?: number;
  readonly _deleted?: boolean;
};

const NOT_CONTENT = ["_id", "_meta", "_rev", "_attachments", "updatedAt", "version"];

export const sameDocumentContent = (a: State, b: State): boolean => sameJson(contentOf(a), contentOf(b));

/** Compares only `updatedAt` and `version`. */
export const documentsAreEqual = (a: State, b: State): boolean =>
  a.updatedAt === b.updatedAt && a.version === b.version;

export const isTheSameState = (a: State | undefined, b: State | undefined): boolean =>
  a !== undefined && b !== undefined && documentsAreEqual(a, b) && sameDocumentContent(a, b);

function contentOf(state: State): Readonly<Record<string, unknown>> {
  const content: Record<string, unknown> = { ...state };
  for (const name of NOT_CONTENT) delete content[name];
  if (content["_deleted"] === false) delete content["_deleted"];
  return content;
}
