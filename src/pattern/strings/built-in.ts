/*
 * Builds the two dictionaries that lookups read: interface wordings by their own keys, style texts
 * under "style.", and the template's English phrases under "e." and the phrase itself. The
 * template phrases go into the Persian map alone, since their key already holds the English. For
 * the rest, `add` fills both maps.
 */
import { CANVAS_TEXTS } from "#pattern/strings/texts/canvas.ts";
import { FRAME_TEXTS } from "#pattern/strings/texts/frame.ts";
import { INSPECTOR_TEXTS } from "#pattern/strings/texts/inspector.ts";
import { LIBRARY_TEXTS } from "#pattern/strings/texts/library.ts";
import { PROJECT_TEXTS } from "#pattern/strings/texts/projects.ts";
import { SETUP_TEXTS } from "#pattern/strings/texts/setups.ts";
import { LABEL_PATTERNS, STYLES_IN_PERSIAN, TEMPLATE_IN_PERSIAN } from "#pattern/strings/texts/template.ts";
import { STYLES } from "#pattern/template/styles.ts";

/** Returns a new dictionary for each language, from key to text. */
export function builtInDictionaries(): { readonly en: Map<string, string>; readonly fa: Map<string, string> } {
  const en = new Map<string, string>();
  const fa = new Map(Object.entries(TEMPLATE_IN_PERSIAN).map(([english, persian]) => [`e.${english}`, persian]));
  const add = (key: string, english: string, persian: string | undefined) => {
    en.set(key, english);
    // A missing wording must leave no entry: `hasPersian` asks only whether the key exists, and
    // `t` falls back to English when it does not.
    if (persian !== undefined) fa.set(key, persian);
  };

  const wordings = {
    ...LABEL_PATTERNS,
    ...FRAME_TEXTS,
    ...CANVAS_TEXTS,
    ...INSPECTOR_TEXTS,
    ...LIBRARY_TEXTS,
    ...SETUP_TEXTS,
    ...PROJECT_TEXTS,
  };
  for (const [key, [english, persian, englishForOne, persianForOne = persian]] of Object.entries(wordings)) {
    add(key, english, persian);
    // A plural form that Persian lacked would be shown in English.
    if (englishForOne !== undefined) add(`${key}.one`, englishForOne, persianForOne);
  }
  for (const { id, label, description } of STYLES) {
    // A style without Persian texts yields `undefined` here and so stays English.
    add(`style.${id}.label`, label, STYLES_IN_PERSIAN[id]?.[0]);
    add(`style.${id}.desc`, description, STYLES_IN_PERSIAN[id]?.[1]);
  }
  return { en, fa };
}
