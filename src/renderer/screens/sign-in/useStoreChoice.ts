/*
 * Offers the stores that the user can serve from this terminal and makes the chosen one active.
 * The brand's stores are read as a stream and narrowed by user and terminal; a single result is
 * chosen in an effect, while several are handed to the screen. Both ways go through `choose`,
 * which goes home after a success.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { useNavigate } from "react-router";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { brandStores$ } from "#ui/screens/sign-in/brand-stores.ts";
import { signInRefusal } from "#ui/screens/sign-in/refusals.ts";
import { servableStores } from "#ui/session/reach.ts";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface StoreChoiceModel {
  /** `undefined` while they load, and when there is no choice to make. */
  readonly stores: readonly { readonly id: string; readonly name: string; readonly deviceCode?: string }[] | undefined;
  /** On a new terminal the accounts can arrive before its own store. */
  readonly isAwaitingStore: boolean;
  readonly error: string | undefined;
  readonly isBusy: boolean;
  readonly choose: (storeId: string) => void;
  readonly signOut: () => void;
}

/** Chooses the active store. If only one is possible, it is chosen without asking. */
export function useStoreChoice(): StoreChoiceModel {
  const t = useStrings();
  const navigate = useNavigate();
  const { terminal } = useBoot();
  const { session, user, setActiveStore, signOut } = useSession();
  const { ready } = useReplication();
  const read = useTolerantStreamState("the stores to choose from", brandStores$, user && terminal.brandId);
  const { error, isBusy, run } = useTask((failure) => signInRefusal(failure, t));
  /** A user who already has a store came here to change it. */
  const [isAsked, setAsked] = useState(session?.activeStoreId !== undefined);

  const choose = async (storeId: string) => {
    const isDone = await run(async () => {
      try {
        await setActiveStore(storeId);
      } catch (failure) {
        // Logged here because `signInRefusal` only produces the sentence for the user.
        log.warn("auth", "could not set the active store", { code: toAppError(failure).code, storeId });
        // Ends the automatic choice. `onlyStoreId` becomes `undefined`, so the list appears with
        // the error and the user can try again.
        setAsked(true);
        // Without this, `run` would take the attempt for a success and the user would be sent home
        // without a store.
        throw failure;
      }
    });
    if (isDone) await navigate(ROUTES.home.path, { replace: true });
  };

  // After a failed read this is a list, possibly empty, and not `undefined`, so the screen does
  // not look as if it were still loading.
  const stores =
    read.status !== "loading" && user ? servableStores(user, read.value ?? [], terminal.storeId) : undefined;
  // With only "s" to serve and nobody asking, this is "s". With two stores, or for a user who came
  // to change, it is `undefined`.
  const onlyStoreId = !isAsked && stores?.length === 1 ? stores[0]?.id : undefined;
  // An effect event sees the latest `choose` without being a dependency, so the effect runs when
  // the id changes and not after every render.
  const chooseByItself = useEffectEvent((storeId: string) => void choose(storeId));
  useEffect(() => {
    if (onlyStoreId) chooseByItself(onlyStoreId);
  }, [onlyStoreId]);

  return {
    stores: onlyStoreId
      ? undefined
      : stores?.map(({ id, name }) => ({
          id,
          name,
          ...(id === terminal.storeId && { deviceCode: terminal.deviceCode }),
        })),
    isAwaitingStore:
      read.status === "ready" && !read.value.some(({ id }) => id === terminal.storeId) && !ready.has("stores"),
    error: error ?? (read.status === "failed" ? errorText(renderError(read.error, t)) : undefined),
    isBusy,
    choose: (storeId) => void choose(storeId),
    signOut: () => void signOut(),
  };
}
