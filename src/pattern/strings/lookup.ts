import { builtInDictionaries } from "#pattern/strings/built-in.ts";

/* The engine's own two languages. There is one current language per process, shared by every builder in it. */

export type Lang = "en" | "fa";
export type Texts = Readonly<Record<string, string>>;

let current: Lang = "fa";
const dicts = builtInDictionaries();
const overrides = new Map<string, string>();
const listeners = new Set<(lang: Lang) => void>();

export const getLang = (): Lang => current;

export function setLang(lang: Lang): void {
  if (lang === current) return;
  current = lang;
  for (const listener of Array.from(listeners)) listener(lang);
}

/** Runs synchronous work in another language, without disturbing a mounted builder. */
export function withLang<Result>(lang: Lang, work: () => Result): Result {
  const previous = current;
  current = lang;
  try {
    return work();
  } finally {
    current = previous;
  }
}

/** Returns the unsubscribe function. */
export function onLangChange(listener: (lang: Lang) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const isRtl = (lang: Lang = current): boolean => lang === "fa";

/** A host's own wording, for all languages. Returns the release function, which leaves later overrides alone. */
export function setStringOverrides(texts: Texts): () => void {
  const entries = Object.entries(texts);
  for (const [key, text] of entries) overrides.set(key, text);
  return () => {
    for (const [key, text] of entries) if (overrides.get(key) === text) overrides.delete(key);
  };
}

export const hasKey = (key: string): boolean => dicts[current].has(key) || dicts.en.has(key);

export const hasPersian = (key: string): boolean => dicts.fa.has(key);

/** An `n` of 1 chooses the key's ".one" form where there is one. A key without a text shows as itself. */
export function t(key: string, vars?: Readonly<Record<string, string | number>>): string {
  const form = vars?.n === 1 && hasKey(`${key}.one`) ? `${key}.one` : key;
  const text = overrides.get(form) ?? overrides.get(key) ?? dicts[current].get(form) ?? dicts.en.get(form) ?? key;
  if (!vars) return text;
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(vars, name) ? String(vars[name]) : placeholder,
  );
}

/** Keeps sizes and codes in their own order inside a right-to-left sentence. */
export const ltr = (text: string): string => (isRtl() ? `\u2066${text}\u2069` : text);
