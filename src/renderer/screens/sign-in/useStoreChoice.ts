import { useEffect, useEffectEvent } from "react";
import { useNavigate } from "react-router";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { PLACES } from "#ui/routes/places.ts";
import { brandStores$ } from "#ui/screens/sign-in/brand-stores.ts";
import { signInRefusal } from "#ui/screens/sign-in/refusals.ts";
import { useTask } from "#ui/screens/useTask.ts";
import { servableStores } from "#ui/session/reach.ts";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface StoreChoiceModel {
  /** Absent while they are being read, or are still on the way from head office. */
  readonly stores: readonly { readonly id: string; readonly name: string; readonly deviceCode?: string }[] | undefined;
  readonly isOnTheWay: boolean;
  readonly error: string | undefined;
  readonly isBusy: boolean;
  readonly choose: (storeId: string) => void;
  readonly signOut: () => void;
}

/** Where the signed-in person works from now on. Where there is one answer nobody is asked. */
export function useStoreChoice(): StoreChoiceModel {
  const t = useStrings();
  const navigate = useNavigate();
  const { terminal } = useBoot();
  const { session, user, setActiveStore, signOut } = useSession();
  const { ready, connection } = useReplication();
  const read = useTolerantStreamState("the stores to choose from", brandStores$, user && terminal.brandId);
  const { error, isBusy, run } = useTask((failure) => signInRefusal(failure, t));

  const choose = async (storeId: string) => {
    const isDone = await run(async () => {
      try {
        await setActiveStore(storeId);
      } catch (failure) {
        log.warn("auth", "could not set the active store", { code: toAppError(failure).code, storeId });
        throw failure;
      }
    });
    if (isDone) await navigate(PLACES.home.path, { replace: true });
  };

  // On a new terminal the accounts arrive before the stores. None at all then means: not yet.
  const isOnTheWay = read.value?.length === 0 && connection.state === "online" && !ready.has("stores");
  const isKnown = read.status !== "loading" && user !== null && !isOnTheWay;
  const stores = isKnown ? servableStores(user, read.value ?? [], terminal.storeId) : undefined;
  const onlyStoreId = stores?.length === 1 ? stores[0]?.id : undefined;
  const chooseByItself = useEffectEvent((storeId: string) => void choose(storeId));
  const hasActiveStore = session?.activeStoreId !== undefined;
  useEffect(() => {
    if (onlyStoreId && !hasActiveStore) chooseByItself(onlyStoreId);
  }, [onlyStoreId, hasActiveStore]);

  return {
    stores: stores?.map(({ id, name }) => ({
      id,
      name,
      ...(id === terminal.storeId && { deviceCode: terminal.deviceCode }),
    })),
    isOnTheWay,
    error: error ?? (read.status === "failed" ? errorText(renderError(read.error, t)) : undefined),
    isBusy,
    choose: (storeId) => void choose(storeId),
    signOut: () => void signOut(),
  };
}
