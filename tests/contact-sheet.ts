/*
 * Copies page images into a folder per title and writes an HTML page that shows them grouped under
 * their names.
 */
import { copyFileSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

export const ARTEFACTS = join(import.meta.dirname, "..", "artefacts");

const STYLE = `body { background: #52525b; color: #fff; font: 16px sans-serif }
figure { display: inline-block; margin: 12px; vertical-align: top }
img { zoom: 0.47; margin: 12px; vertical-align: top }`;

/** Keeps printed pages in `artefacts/<title>/`, with an `index.html` that shows them all at their true size. */
export function saveContactSheet(title: string, pagesByName: ReadonlyMap<string, readonly string[]>): void {
  const folder = join(ARTEFACTS, title);
  // Without this, pages of an earlier run would stay beside the new ones. The force option lets a
  // missing folder pass.
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  const figures = [...pagesByName].map(([name, pages]) => {
    const images = pages.map((page, place) => {
      // Names must still differ after this replacement, or one file overwrites another: page 1 of
      // "A4 wide" becomes A4-wide-1.png.
      const file = `${name.replaceAll(/\W+/g, "-")}-${place + 1}.png`;
      copyFileSync(page, join(folder, file));
      return `<img src="${file}">`;
    });
    return `<figure><figcaption>${name}</figcaption>${images.join("")}</figure>`;
  });
  writeFileSync(
    join(folder, "index.html"),
    `<!doctype html><title>${title}</title><style>${STYLE}</style>${figures.join("")}`,
  );
}
