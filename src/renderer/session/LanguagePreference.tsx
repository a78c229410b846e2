import { useBoot } from "#ui/boot/boot-value.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";
import { PAIRING_LANGUAGE, useApplyLanguage } from "#ui/strings/language.tsx";

/** Renders nothing. Sets the interface language from the user's, the brand's or the pairing screen's preference. */
export function LanguagePreference() {
  const { brandId, provisioned } = useBoot().terminal;
  const { user } = useSession();
  const brand = useTolerantStream("the brand's preferred language", findBrand$, brandId);
  useApplyLanguage({
    user: user?.languageCode,
    brand: brand?.defaultLanguageCode,
    pairing: provisioned ? undefined : PAIRING_LANGUAGE,
  });
  return null;
}
