import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { Cashier } from "./cashier.ts";

export async function openDesigns(cashier: Cashier): Promise<void> {
  const { page, t } = cashier;
  await cashier.use(page.getByRole("link", { name: t.navDesigns, exact: true }).first());
  await page.getByText(t.tdListIntro).waitFor();
}

export async function openLibrary(cashier: Cashier): Promise<void> {
  const { page, t } = cashier;
  await openDesigns(cashier);
  await cashier.use(page.getByRole("link", { name: t.tdLibraryLink }));
  await page.getByPlaceholder(t.tdSearchTiles).waitFor();
}

/** Presses a button of the import dialog, and answers the browser's chooser with a file or a folder. */
export async function chooseWith(cashier: Cashier, button: string, path: string): Promise<void> {
  const opened = cashier.page.waitForEvent("filechooser");
  // The browser starts to report choosers a moment later, and a key press could get there first.
  await cashier.page.evaluate("new Promise(requestAnimationFrame)");
  await cashier.use(cashier.button(button));
  await (await opened).setFiles(path);
}

/** A JPEG of a strip that repeats every 240 pixels, on a greyish ground. More `rings` are more work to trace. */
export async function drawStrip(page: Page, rings: number): Promise<Buffer> {
  const url = await page.evaluate<string>(`{
    const canvas = Object.assign(document.createElement("canvas"), { width: 2400, height: 300 });
    const pen = canvas.getContext("2d");
    pen.fillStyle = "#e6e2d8";
    pen.fillRect(0, 0, 2400, 300);
    pen.lineWidth = 8;
    for (let x = 120; x < 2400; x += 240) {
      for (let ring = 0; ring < ${rings}; ring++) {
        const turn = (2 * Math.PI * ring) / ${rings};
        pen.beginPath();
        pen.arc(x + 65 * Math.sin(turn), 150 + 90 * Math.cos(turn), 38, 0, 7);
        pen.stroke();
      }
    }
    canvas.toDataURL("image/jpeg", 0.8);
  }`);
  return Buffer.from(url.slice(url.indexOf(",") + 1), "base64");
}

export function writeFolder(folder: string, files: Readonly<Record<string, Buffer | string>>): string {
  mkdirSync(folder, { recursive: true });
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  return folder;
}
