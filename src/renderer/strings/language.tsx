import { DirectionProvider } from "@base-ui/react/direction-provider";
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import { BUILD_PRODUCT } from "#shared/constants/build.ts";
import { HOME_COUNTRY_OF_PRODUCT } from "#shared/constants/editions.ts";
import { type LanguageCode, SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { type Strings, stringsFor } from "#ui/strings/string-table.ts";

const LANGUAGE_BY_BUILD_COUNTRY = { IR: "fa", PK: "en" } as const satisfies Record<
  (typeof HOME_COUNTRY_OF_PRODUCT)[keyof typeof HOME_COUNTRY_OF_PRODUCT],
  LanguageCode
>;

/** The language used when there is no preference at all. */
export const BUILD_LANGUAGE: LanguageCode = LANGUAGE_BY_BUILD_COUNTRY[HOME_COUNTRY_OF_PRODUCT[BUILD_PRODUCT]];

/** The language of an unpaired terminal. */
export const PAIRING_LANGUAGE: LanguageCode = "en";

/** The first of these that is set decides the language. */
export interface PreferredLanguages {
  readonly user?: LanguageCode | undefined;
  readonly brand?: LanguageCode | undefined;
  readonly pairing?: LanguageCode | undefined;
}

export type Direction = (typeof SUPPORTED_LANGUAGES)[LanguageCode]["direction"];

export const directionOf = (language: LanguageCode): Direction => SUPPORTED_LANGUAGES[language].direction;

export interface LanguageValue {
  readonly language: LanguageCode;
  readonly direction: Direction;
  readonly t: Strings;
  readonly applyPreferred: (preferred: PreferredLanguages) => void;
}

export const LanguageContext = createContext<LanguageValue | null>(null);

/** Wraps the whole page, and sets the document's `lang` and `dir`. */
export function LanguageProvider({ children }: { readonly children: ReactNode }) {
  const [preferred, setPreferred] = useState<PreferredLanguages>({});
  const applyPreferred = useCallback((next: PreferredLanguages) => {
    // Keeps the same object when nothing changed, to avoid a render.
    setPreferred((held) =>
      held.user === next.user && held.brand === next.brand && held.pairing === next.pairing ? held : next,
    );
  }, []);

  const language = preferred.user ?? preferred.brand ?? preferred.pairing ?? BUILD_LANGUAGE;
  const direction = directionOf(language);
  useLayoutEffect(() => {
    document.documentElement.lang = language;
    document.documentElement.dir = direction;
  }, [language, direction]);

  const value = useMemo(
    () => ({ language, direction, t: stringsFor(language), applyPreferred }),
    [language, direction, applyPreferred],
  );
  return <LanguageContext value={value}>{children}</LanguageContext>;
}

export function useLanguage(): LanguageValue {
  const value = useContext(LanguageContext);
  if (!value) throw new Error("useLanguage must be used within a <LanguageProvider>.");
  return value;
}

/** The texts of the interface language. */
export const useStrings = (): Strings => useLanguage().t;

export function useApplyLanguage({ user, brand, pairing }: PreferredLanguages): void {
  const { applyPreferred } = useLanguage();
  useEffect(() => applyPreferred({ user, brand, pairing }), [applyPreferred, user, brand, pairing]);
}

/** Passes the reading direction to Base UI. Render it directly inside `LanguageProvider`. */
export const AppDirection = ({ children }: { readonly children: ReactNode }) => (
  <DirectionProvider direction={useLanguage().direction}>{children}</DirectionProvider>
);
