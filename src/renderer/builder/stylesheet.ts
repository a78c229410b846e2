/*
 * Puts the builder's styles into a document or shadow root, once per root however many builders
 * use it. A constructed sheet shared across roots is preferred, and a `<style>` element is the
 * fallback. Installations are counted, so the styles leave a root when its last builder calls its
 * release function.
 */
import tokens from "#ui/styles/tokens.css?raw";

const FILES = import.meta.glob<string>("./**/*.css", { query: "?raw", import: "default", eager: true });

/** The till's tokens on the builder's wrapper, so that its own theme attribute chooses them, and every file of styles. */
const stylesheetText = (): string =>
  [tokens.replaceAll(":root", ".tp").replace(/^\.dark \{/m, '.tp[data-theme="dark"] {'), ...Object.values(FILES)].join(
    "\n",
  );

type Root = Document | ShadowRoot;

interface Installation {
  users: number;
  readonly remove: () => void;
}

/**
 * Held weakly, so an entry does not keep a discarded root alive.
 */
const installations = new WeakMap<Root, Installation>();

/** `null` once it has failed. */
let pageSheet: CSSStyleSheet | null | undefined;

/** Builders in one root share one installation. Returns this builder's release function. */
export function installStyles(root: Root, nonce?: string): () => void {
  const installation = installations.get(root) ?? { users: 0, remove: adopt(root) ?? embed(root, nonce) };
  installations.set(root, installation);
  installation.users++;
  // Releasing twice must not lower the count twice, or another builder in the root would lose its
  // styles.
  let released = false;
  return () => {
    if (released) return;
    released = true;
    if (--installation.users > 0) return;
    installation.remove();
    installations.delete(root);
  };
}

function adopt(root: Root): (() => void) | undefined {
  const sheet = Array.isArray(root.adoptedStyleSheets) ? sharedSheet() : null;
  if (!sheet) return undefined;
  // Adds to the list, so sheets adopted by others stay.
  root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];
  return () => (root.adoptedStyleSheets = root.adoptedStyleSheets.filter((other) => other !== sheet));
}

function embed(root: Root, nonce: string | undefined): () => void {
  const style = Object.assign(document.createElement("style"), { textContent: stylesheetText() });
  if (nonce) style.nonce = nonce;
  // A shadow root has no `head` and takes the element directly.
  ("head" in root ? root.head : root).append(style);
  return () => style.remove();
}

function sharedSheet(): CSSStyleSheet | null {
  // `undefined` means not tried yet; a remembered `null` prevents another attempt.
  if (pageSheet !== undefined) return pageSheet;
  try {
    pageSheet = new CSSStyleSheet();
    pageSheet.replaceSync(stylesheetText());
  } catch {
    pageSheet = null;
  }
  return pageSheet;
}
