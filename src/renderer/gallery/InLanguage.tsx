/*
 * Supplies a language context fixed to the given code, with its direction and strings, around an
 * AppDirection.
 */
import { type ReactNode, useMemo } from "react";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { AppDirection, directionOf, LanguageContext } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

/** Renders in a fixed language, for samples and tests. */
export function InLanguage({ language, children }: { readonly language: LanguageCode; readonly children: ReactNode }) {
  // Stays the same object until the language changes, so context readers do not re-render
  // needlessly. The empty applyPreferred keeps the language fixed.
  const value = useMemo(
    () => ({ language, direction: directionOf(language), t: stringsFor(language), applyPreferred: () => undefined }),
    [language],
  );
  return (
    <LanguageContext value={value}>
      <AppDirection>{children}</AppDirection>
    </LanguageContext>
  );
}
