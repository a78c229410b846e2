import { t } from "#pattern/strings/lookup.ts";

/** Each marker names a key of the pattern strings. */
const ATTRIBUTE_OF_MARKER = {
  "data-i18n-title": "title",
  "data-i18n-aria": "aria-label",
  "data-i18n-ph": "placeholder",
};

/** Fills the texts of the markup under `root` in the current language. */
export function applyI18n(root: ParentNode): void {
  const marked = (marker: string) =>
    [...root.querySelectorAll(`[${marker}]`)].map((element) => ({
      element,
      text: t(element.getAttribute(marker) ?? ""),
    }));
  for (const { element, text } of marked("data-i18n")) element.textContent = text;
  for (const [marker, attribute] of Object.entries(ATTRIBUTE_OF_MARKER)) {
    for (const { element, text } of marked(marker)) element.setAttribute(attribute, text);
  }
}
