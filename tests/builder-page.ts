import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect } from "vitest";
import { type GalleryPage, startGallery } from "./gallery-page.ts";

/** The gallery's page of the pattern builder. Locators reach into its shadow root by themselves. */
export class BuilderPage {
  gallery!: GalleryPage;

  get page(): Page {
    return this.gallery.page;
  }

  /** The options are listed in `src/renderer/gallery/builder/main.tsx`. */
  async open(query = "lang=en"): Promise<void> {
    await this.gallery.open(query);
    await this.page.waitForFunction("window.builder?.store.baseTiles.length > 0");
    await this.settle();
  }

  /** Evaluates an expression in which `store` is the builder's, and waits for the refresh that may follow. */
  async run<Result = unknown>(expression: string): Promise<Result> {
    const result = await this.page.evaluate<Result>(`((store) => ${expression})(window.builder.store)`);
    await this.settle();
    return result;
  }

  /** Waits for the refresh, and for the drawing that it asks for. */
  async settle(): Promise<void> {
    await this.page.evaluate("new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))");
  }

  /** Keeps a picture in `artefacts/builder`. */
  async shoot(name: string): Promise<void> {
    await this.page.screenshot({ path: `artefacts/builder/${name}.png` });
  }
}

/** Call it at the top of a test file. A test fails when the page logs or throws an error. */
export function useBuilderPage(): BuilderPage {
  const builder = new BuilderPage();
  beforeAll(async () => {
    builder.gallery = await startGallery("gallery-builder.html");
  });
  afterEach(() => expect(builder.gallery.pageErrors.splice(0)).toEqual([]));
  afterAll(() => builder.gallery?.close());
  return builder;
}
