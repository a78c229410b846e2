import { appError } from "#shared/errors.ts";
import type { CollectionSchema } from "#shared/schema/fragment.ts";
import { planQuery } from "#ui/db/store/plan.ts";
import type { IndexKey, Operation, Steps } from "#ui/db/store/port.ts";
import type { PlainLook } from "#ui/db/store/query.ts";
import { keyKindOf, type PlainDocument } from "#ui/db/store/record.ts";
import { askAll } from "#ui/db/store/requests.ts";

interface Entry {
  readonly id: string;
  readonly key: IndexKey;
}

/** The indexed fields and the id of every document that a look finds, without reading a document. */
export function* findEntries(schema: CollectionSchema, look: PlainLook): Steps<PlainDocument[]> {
  const { index = [], selector = {} } = look;
  const foreign = Object.keys(selector).find((field) => !index.includes(field));
  if (foreign !== undefined) {
    throw appError("INTERNAL_ERROR", `The index ${JSON.stringify(index)} of ${schema.title} doesn't know ${foreign}.`);
  }
  const { looks, matches } = planQuery(schema, look);
  const operations = looks.flatMap(({ ranges }) =>
    ranges.map((range): Operation => ({ kind: "entries", table: schema.title, index, range })),
  );
  const answers = yield* askAll<readonly Entry[]>(operations);
  return answers
    .flat()
    .map(({ id, key }) => documentLike(schema, index, id, key))
    .filter(matches);
}

function documentLike(schema: CollectionSchema, index: readonly string[], id: string, key: IndexKey): PlainDocument {
  const values: readonly unknown[] = index.length === 1 ? [key] : (key as readonly unknown[]);
  const fields = index.map((field, at) => {
    const isBoolean = keyKindOf(schema.properties[field]) === "boolean";
    return [field, isBoolean ? values[at] === 1 : values[at]] as const;
  });
  return { ...Object.fromEntries(fields), id };
}
