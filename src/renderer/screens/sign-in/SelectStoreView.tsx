/*
 * Shows one of three pages from the store-choice model: a loading text, the progress of the first
 * replication, or the list of stores. An empty list uses the same card as a full one, with a
 * different title and no buttons to choose from.
 */
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { FirstReplication } from "#ui/screens/pairing/BootstrapGate.tsx";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import type { StoreChoiceModel } from "#ui/screens/sign-in/useStoreChoice.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function SelectStoreView({ stores, isAwaitingStore, error, isBusy, choose, signOut }: StoreChoiceModel) {
  const t = useStrings();
  // `undefined` means the stores are not known yet; an empty array is a real answer and is handled
  // further down.
  if (!stores) {
    return (
      <main className="flex min-h-svh items-center justify-center">
        <p role="status" className="late text-muted-foreground">
          {t.loading}
        </p>
      </main>
    );
  }
  // Shared by the two cards below, and not disabled by `isBusy`, unlike the store buttons.
  const signOutButton = (
    <Button variant="ghost" className="w-full" onClick={signOut}>
      {t.signOut}
    </Button>
  );
  // Tested before the empty list, so that somebody still waiting for a store is not told that none
  // is available.
  if (isAwaitingStore) {
    return (
      <EntranceCard title={t.syncPreparingTitle}>
        <FirstReplication />
        {signOutButton}
      </EntranceCard>
    );
  }
  const isEmpty = stores.length === 0;
  return (
    <EntranceCard
      title={isEmpty ? t.noStoresAvailable : t.selectStoreTitle}
      detail={isEmpty ? t.noStoresAvailableDetail : t.selectStoreSubtitle}
    >
      <ErrorRegion error={error} />
      {!isEmpty && (
        <ul className="grid gap-near">
          {stores.map(({ id, name, deviceCode }, index) => (
            <li key={id}>
              <Button
                variant="outline"
                className="h-target w-full justify-between"
                autoFocus={index === 0}
                disabled={isBusy}
                onClick={() => choose(id)}
              >
                <bdi className="truncate">{name}</bdi>
                {deviceCode && <Latin className="font-mono text-xs text-muted-foreground">{deviceCode}</Latin>}
              </Button>
            </li>
          ))}
        </ul>
      )}
      {signOutButton}
    </EntranceCard>
  );
}
