/*
 * Draws the tile library: a loading state until the tiles arrive, a notice when there are none,
 * and otherwise the browser with its cards. Pressing the import button stores the list of that
 * moment, and the cards draw from that snapshot until the dialog closes. The dialog itself gets
 * the live list, so it sees the tiles that arrive during the import.
 */
import Layers from "lucide-react/icons/layers";
import Upload from "lucide-react/icons/upload";
import { useState } from "react";
import { Button } from "#ui/components/Button.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Screen, ScreenBody, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import { useTappeTiles, useTappeUserId } from "#ui/features/tappe/tappe-reads.ts";
import { HeaderLinks } from "#ui/screens/tappe/HeaderLinks.tsx";
import { LibraryImportDialog } from "#ui/screens/tappe/library/LibraryImportDialog.tsx";
import { TileBrowser } from "#ui/screens/tappe/library/TileBrowser.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export function TappeLibraryScreen() {
  const t = useStrings();
  const liveTiles = useTappeTiles();
  const userId = useTappeUserId();
  // The cards are frozen behind the dialog, because updating them for every tile would slow the import.
  const [importing, setImporting] = useState<{ readonly tiles: typeof liveTiles }>();
  // A snapshot taken before the first load holds undefined. The live list then shows through, so
  // the screen does not stay on its loading state behind the dialog.
  const tiles = importing?.tiles ?? liveTiles;
  // Used both in the header and in the empty notice. It needs a user id, because the dialog is
  // mounted only with one.
  const importButton = (
    <Button size="sm" disabled={!userId} onClick={() => setImporting({ tiles })}>
      <Upload />
      {t.tdImportButton}
    </Button>
  );
  return (
    <Screen>
      <ScreenHeader title={t.tdLibraryTitle}>
        <HeaderLinks />
        {importButton}
      </ScreenHeader>
      <ScreenBody className="grid grid-cols-1 content-start gap-group">
        <p className="text-muted-foreground">{t.tdLibraryIntro}</p>
        {!tiles ? (
          <ScreenLoading />
        ) : tiles.length === 0 ? (
          <EmptyNotice icon={Layers} title={t.tdLibEmptyTitle} hint={t.tdLibEmptyBody} action={importButton} />
        ) : (
          <TileBrowser tiles={tiles} userId={userId} />
        )}
      </ScreenBody>
      {importing && userId && (
        <LibraryImportDialog userId={userId} tiles={liveTiles ?? []} onClose={() => setImporting(undefined)} />
      )}
    </Screen>
  );
}
