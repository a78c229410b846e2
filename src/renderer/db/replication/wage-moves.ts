import { wageSettlementStoreId } from "#shared/business/pay/wage-places.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { State } from "#ui/db/merge/state.ts";
import { readPullState, type SyncScope, writePullState } from "#ui/db/replication/pull-state.ts";
import type { Steps } from "#ui/db/store/port.ts";

/**
 * When somebody moves to another branch, head office also writes which place pays their wage until then. That arrives by
 * itself, and without it their whole wage would be owed at the new branch. So after a move `wage_places` does not count
 * as pulled in full, and nobody is paid, until it has been pulled again. Returns whether there was a move.
 */
export function* awaitWagePlaces(
  syncScope: SyncScope,
  collection: CollectionName,
  received: readonly { readonly before: State | undefined; readonly after: State | undefined }[],
): Steps<boolean> {
  const hasMoved =
    collection === "users" && received.some(({ before, after }) => before && after && isMove(before, after));
  if (hasMoved) {
    const state = yield* readPullState(syncScope, "wage_places");
    yield* writePullState({ ...state, completedAt: undefined });
  }
  return hasMoved;
}

const isMove = (before: State, after: State): boolean => paidAt(before) !== paidAt(after);

const paidAt = (user: State) => wageSettlementStoreId(user as unknown as User);
