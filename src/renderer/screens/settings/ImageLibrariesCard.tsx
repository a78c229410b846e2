import { useState } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Section } from "#ui/components/Section.tsx";
import { catalogueLibraries$ } from "#ui/db/catalogue/image-libraries.ts";
import { useImageLibraries } from "#ui/features/image-libraries/useImageLibraries.ts";
import { useLibraryCodes } from "#ui/features/image-libraries/useLibraryCodes.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { FailureNotice, PathText } from "#ui/screens/settings/Rows.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export function ImageLibrariesCard() {
  const t = useStrings();
  const libraries = useCatalogueLibraries();
  const { folders = {}, error, choose, clear } = useImageLibraries();
  const [busyLibrary, setBusyLibrary] = useState<string>();

  async function run(action: (library: string) => Promise<void>, library: string): Promise<void> {
    setBusyLibrary(library);
    await action(library);
    setBusyLibrary(undefined);
  }

  return (
    <Section title={t.settingsImagesTitle} intro={t.settingsImagesIntro}>
      {error !== undefined && <FailureNotice>{t.settingsLoadFailed}</FailureNotice>}
      {libraries?.length === 0 ? (
        <p className="text-muted-foreground">{t.settingsImagesEmpty}</p>
      ) : (
        <ul className="divide-y">
          {libraries?.map((library) => (
            <LibraryRow
              key={library}
              library={library}
              folder={Object.hasOwn(folders, library) ? folders[library] : undefined}
              isBusy={library === busyLibrary}
              onChoose={() => void run(choose, library)}
              onClear={() => void run(clear, library)}
            />
          ))}
        </ul>
      )}
    </Section>
  );
}

const useCatalogueLibraries = () => useStream(catalogueLibraries$, useBoot().terminal.brandId);

interface LibraryRowProps {
  readonly library: string;
  readonly folder: string | undefined;
  readonly isBusy: boolean;
  readonly onChoose: () => void;
  readonly onClear: () => void;
}

function LibraryRow({ library, folder, isBusy, onChoose, onClear }: LibraryRowProps) {
  const t = useStrings();
  const button = { size: "sm", disabled: isBusy, focusableWhenDisabled: true } as const;
  return (
    <li className="flex items-center gap-near py-field first:pt-0 last:pb-0">
      <div className="grid min-w-0 flex-1 grid-cols-1 gap-tight">
        <p>
          <Latin className="font-mono font-label">{library}</Latin>
        </p>
        {folder ? (
          <>
            <PathText path={folder} />
            {/* The key makes it count again when another folder is chosen. */}
            <PictureCount key={folder} library={library} />
          </>
        ) : (
          <p className="text-xs text-muted-foreground">{t.settingsFolderNotSet}</p>
        )}
      </div>
      <Button variant="outline" {...button} onClick={onChoose}>
        {folder ? t.settingsChangeFolder : t.settingsChooseFolder}
      </Button>
      {folder && (
        <Button variant="ghost" {...button} onClick={onClear}>
          {t.settingsClearFolder}
        </Button>
      )}
    </li>
  );
}

function PictureCount({ library }: { readonly library: string }) {
  const t = useStrings();
  const { length } = useLibraryCodes(library);
  // `late` delays the warning, which would otherwise flash while the folder is being read.
  if (length === 0) return <p className="late text-xs text-warning">{t.settingsLibraryCodesNone}</p>;
  return (
    <p className="text-xs text-muted-foreground">
      <Latin>{formatNumber(length)}</Latin> {t.settingsLibraryCodes}
    </p>
  );
}
