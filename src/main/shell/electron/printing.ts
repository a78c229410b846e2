import type * as Electron from "electron";
import type { ShellPrinting } from "#main/shell/shell.ts";

export function createElectronPrinting({ webContents }: typeof Electron): ShellPrinting {
  const contentsOf = ({ id }: { readonly id: number }) => {
    const contents = webContents.fromId(id);
    if (!contents) throw new Error("The page to print is gone");
    return contents;
  };
  return {
    list: async ({ page }) =>
      (await contentsOf(page).getPrintersAsync()).map(({ name, displayName }) => ({ name, displayName })),
    async print(page, { silent, printer, copies, pageSize }) {
      const contents = contentsOf(page);
      const options: Electron.WebContentsPrintOptions = {
        silent,
        printBackground: true,
        // No margin or scale is passed: the page's stylesheet sets them.
        ...(pageSize ? { pageSize } : { usePrinterDefaultPageSize: true }),
        ...(printer === undefined ? {} : { deviceName: printer }),
        ...(copies === undefined ? {} : { copies }),
      };
      return new Promise((resolve, reject) => {
        contents.print(options, (isSent, reason) => {
          if (isSent) resolve(true);
          else if (!silent && /cancel/i.test(reason)) resolve(false);
          else reject(new Error(reason));
        });
      });
    },
  };
}
