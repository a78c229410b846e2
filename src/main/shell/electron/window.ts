import type { BrowserWindow } from "electron";
import type { ShellPage, ShellWindow } from "#main/shell/shell.ts";

const LONGEST_FIRST_PAINT_MS = 2000;

export function createElectronWindow(native: BrowserWindow, page: ShellPage): ShellWindow {
  // Shift and Alt switch the typing language. Electron takes that for Alt alone, which shows the menu bar and moves the
  // focus there.
  native.webContents.on("before-input-event", (event, { key, shift, control }) => {
    if (key === "Alt" && (shift || control)) event.preventDefault();
  });

  return {
    page,
    show: () => native.show(),
    showInactive: () => native.showInactive(),
    focus: () => native.focus(),
    isMinimized: () => native.isMinimized(),
    restore: () => native.restore(),
    moveBy(right, down) {
      const [left = 0, top = 0] = native.getPosition();
      native.setPosition(left + right, top + down);
    },
    isDestroyed: () => native.isDestroyed(),
    destroy: () => native.destroy(),
    pinTitle(title) {
      native.setTitle(title);
      native.on("page-title-updated", (event) => event.preventDefault());
    },
    onceReadyToShow(listener) {
      native.once("ready-to-show", listener);
      // With some graphics drivers a window that was never shown paints nothing, and the event never fires.
      native.webContents.once("did-stop-loading", () => {
        setTimeout(() => native.isDestroyed() || native.emit("ready-to-show"), LONGEST_FIRST_PAINT_MS);
      });
    },
    onClosed: (listener) => void native.on("closed", listener),
  };
}
