import { useSyncExternalStore } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { Progress } from "#ui/components/Progress.tsx";
import { subscribeUpgradeProgress, upgradeProgressSnapshot } from "#ui/db/open/upgrade-progress.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Shown while the database opens, which can take a minute after an update. */
export function BootScreen() {
  const t = useStrings();
  const upgrades = useSyncExternalStore(subscribeUpgradeProgress, upgradeProgressSnapshot);
  const total = upgrades.reduce((sum, upgrade) => sum + upgrade.total, 0);
  const handled = upgrades.reduce((sum, upgrade) => sum + upgrade.handled, 0);
  return (
    <main
      aria-live="polite"
      className="flex min-h-svh flex-col items-center justify-center gap-tight p-screen text-center"
    >
      <p>{upgrades.length > 0 ? t.upgradingDatabase : t.openingDatabase}</p>
      {upgrades.some(({ isIndexing }) => isIndexing) && (
        <>
          <Progress aria-label={t.upgradingDatabase} className="w-64" />
          <p className="text-xs text-muted-foreground">{t.buildingIndexes}</p>
        </>
      )}
      {total > 0 && (
        <p className="text-xs text-muted-foreground">
          <Latin>{formatNumber(handled)}</Latin> {t.upgradeProgressOf} <Latin>{formatNumber(total)}</Latin>
        </p>
      )}
    </main>
  );
}
