import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { ErrorRegion } from "#ui/screens/sign-in/ErrorRegion.tsx";
import type { StoreChoiceModel } from "#ui/screens/sign-in/useStoreChoice.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function SelectStoreView({ stores, isOnTheWay, error, isBusy, choose, signOut }: StoreChoiceModel) {
  const t = useStrings();
  if (!stores) {
    return (
      <main className="flex min-h-svh flex-col items-center justify-center gap-group p-screen">
        <p role="status" className="text-muted-foreground">
          {t.loading}
        </p>
        {isOnTheWay && (
          <Button variant="ghost" onClick={signOut}>
            {t.signOut}
          </Button>
        )}
      </main>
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
      <Button variant="ghost" className="w-full" onClick={signOut}>
        {t.signOut}
      </Button>
    </EntranceCard>
  );
}
