export const SUPPORTED_LANGUAGES = {
  fa: { code: "fa", name: "Persian", nativeName: "فارسی", direction: "rtl" },
  ur: { code: "ur", name: "Urdu", nativeName: "اردو", direction: "rtl" },
  en: { code: "en", name: "English", nativeName: "English", direction: "ltr" },
} as const;

export type LanguageCode = keyof typeof SUPPORTED_LANGUAGES;
