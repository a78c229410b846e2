import type { CollectionName } from "#shared/constants/collections.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { hashFor, holdsPasswordSince } from "./acts.ts";
import type { HeadOffice, ServerDocument } from "./head-office.ts";
import type { Oracle } from "./oracle.ts";
import { BRAND, fresh } from "./order-plan.ts";
import type { Random } from "./random.ts";

let counter = 0;

/** Head office changes documents too, and removes values that no till may bring back. */
export function editAtHeadOffice(headOffice: HeadOffice, oracle: Oracle, random: Random): void {
  const change = (
    collection: CollectionName,
    fields: object,
    { what, holds }: { what: string; holds: (one: ServerDocument) => boolean },
  ) => {
    const document = random.pick(headOffice.all(collection).filter((one) => !one["deletedAt"]));
    if (!document) return;
    const { version } = document as unknown as { version: number };
    const next = { ...document, ...fields, updatedAt: nowAsDateString(), version: version + 1 };
    headOffice.commit(collection, JSON.parse(JSON.stringify(next)) as ServerDocument);
    oracle.promise(undefined, collection, document.id, what, holds);
  };
  const now = nowAsDateString();
  const tag = `${++counter}`;
  switch (random.below(6)) {
    case 0:
      return change("customers", { tags: [tag] }, { what: "tags", holds: (one) => String(one["tags"]) === tag });
    case 1:
      return change("customers", { tags: undefined }, { what: "tags", holds: (one) => one["tags"] === undefined });
    case 2:
      return change("users", { name: `Name ${tag}` }, { what: "name", holds: (one) => one["name"] === `Name ${tag}` });
    case 3:
      return change(
        "user_credentials",
        { passwordHash: hashFor(now), passwordUpdatedAt: now },
        { what: "reset", holds: holdsPasswordSince(now) },
      );
    case 4:
      if (!random.chance(0.2)) return;
      return change(
        "user_credentials",
        { passwordHash: "", deletedAt: now },
        { what: "revoked", holds: (one) => one["deletedAt"] !== "" && one["passwordHash"] === "" },
      );
    default: {
      const id = newId();
      headOffice.commit(
        "users",
        documentFor("users", { id, brandId: BRAND, deletedAt: "", ...fresh() }) as unknown as ServerDocument,
      );
      headOffice.commit(
        "user_credentials",
        documentFor("user_credentials", {
          id: newId(),
          brandId: BRAND,
          userId: id,
          deletedAt: "",
          passwordHash: hashFor(now),
          passwordUpdatedAt: now,
          ...fresh(),
        }) as unknown as ServerDocument,
      );
    }
  }
}
