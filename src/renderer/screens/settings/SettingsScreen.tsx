import { supportEmailFor } from "#shared/constants/editions.ts";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { Section } from "#ui/components/Section.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { useTheme } from "#ui/components/theme.tsx";
import { useBackup } from "#ui/features/backup/useBackup.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { ImageLibrariesCard } from "#ui/screens/settings/ImageLibrariesCard.tsx";
import { PrintersCard } from "#ui/screens/settings/PrintersCard.tsx";
import { BackupCard, StatusCards, SyncCard } from "#ui/screens/settings/StatusCards.tsx";
import { TerminalCard } from "#ui/screens/settings/TerminalCard.tsx";
import { UpdatesCard } from "#ui/screens/settings/UpdatesCard.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { instantIn } from "#ui/utils/brand-dates.ts";

/** The state of this till, and the settings that belong to this computer alone. None of them is replicated. */
export function SettingsScreen() {
  const t = useStrings();
  const brand = useBrand();
  const zone = useStoreZone();
  const backups = useBackup().state;
  const last = backups?.lastBackup;
  const lastBackup = last ? { ok: last.ok, dateText: instantIn(brand, zone, last.at) } : undefined;
  return (
    <Screen>
      <ScreenHeader title={t.settingsTitle} />
      <ScreenBody className="grid auto-rows-max grid-cols-1 gap-group">
        <StatusCards lastBackup={lastBackup} />
        <TerminalCard supportEmail={supportEmailFor(brand?.countryCode)} />
        <AppearanceCard />
        <SyncCard />
        <BackupCard
          lastBackup={lastBackup}
          count={backups?.folderUnreadable ? undefined : (backups?.backups.length ?? 0)}
        />
        <ImageLibrariesCard />
        <PrintersCard />
        <UpdatesCard />
      </ScreenBody>
    </Screen>
  );
}

function AppearanceCard() {
  const t = useStrings();
  const { theme, setTheme } = useTheme();
  return (
    <Section title={t.settingsAppearanceTitle} intro={t.settingsAppearanceIntro}>
      <div className="relative flex">
        <Segmented
          label={t.settingsAppearanceTitle}
          value={theme}
          onChange={setTheme}
          options={[
            { value: "light", label: t.settingsThemeLight },
            { value: "dark", label: t.settingsThemeDark },
          ]}
        />
      </div>
    </Section>
  );
}
