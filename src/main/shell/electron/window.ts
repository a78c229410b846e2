import type { BrowserWindow } from "electron";
import type { ShellPage, ShellWindow } from "#main/shell/shell.ts";

export const createElectronWindow = (native: BrowserWindow, page: ShellPage): ShellWindow => ({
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
  onceReadyToShow: (listener) => void native.once("ready-to-show", listener),
  onClosed: (listener) => void native.on("closed", listener),
});
