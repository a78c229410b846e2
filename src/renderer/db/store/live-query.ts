import { Observable } from "rxjs";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { ChangeFeed, CommittedChange } from "#ui/db/store/change-feed.ts";
import { LiveRows } from "#ui/db/store/live-rows.ts";
import type { Plan } from "#ui/db/store/plan.ts";
import type { Committed } from "#ui/db/store/port.ts";
import type { PlainDocument } from "#ui/db/store/record.ts";

type Read = (signal: AbortSignal) => Promise<Committed<readonly PlainDocument[]>>;

/** The answer to a query, now and after each change of it. It reads once, and again only where a limit hides the next row. */
export const liveQuery = (
  feed: ChangeFeed,
  collection: AnyCollectionName,
  plan: Plan,
  read: Read,
): Observable<readonly PlainDocument[]> =>
  new Observable((subscriber) => {
    const live = new LiveRows(plan);
    let seen = 0;
    let heldBack: CommittedChange[] | undefined;
    const reading = new AbortController();

    const readAgain = async (): Promise<void> => {
      heldBack = [];
      const { value, order } = await read(reading.signal);
      if (subscriber.closed) return;
      const later = heldBack.filter((change) => change.order > order);
      heldBack = undefined;
      seen = order;
      live.replace(value);
      if (live.apply(later) === "unknown") await readAgain();
      else subscriber.next(live.rows);
    };
    const start = () =>
      void readAgain().catch((error: unknown) => {
        if (!subscriber.closed) subscriber.error(error);
      });

    const unsubscribe = feed.subscribe(collection, (changes) => {
      heldBack?.push(...changes);
      const outcome = heldBack ? "same" : live.apply(changes.filter((change) => change.order > seen));
      if (outcome === "changed") subscriber.next(live.rows);
      else if (outcome === "unknown") start();
    });
    start();
    return () => {
      unsubscribe();
      reading.abort();
    };
  });
