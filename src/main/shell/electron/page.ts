import type { WebContents } from "electron";
import { REFUSED_NAVIGATION } from "#main/shell/electron/channels.ts";
import type { GuardedPage, PageEvents, ShellPage } from "#main/shell/shell.ts";

export function createElectronPage(contents: WebContents): ShellPage {
  const listening: { [E in keyof PageEvents]: (listener: (detail: PageEvents[E]) => void) => void } = {
    gone: (tell) => void contents.on("render-process-gone", (_, { reason, exitCode }) => tell({ reason, exitCode })),
    "load-failed": (tell) =>
      void contents.on("did-fail-load", (_, errorCode, errorDescription, url, isMainFrame) => {
        if (isMainFrame) tell({ errorCode, errorDescription, url });
      }),
    "bridge-failed": (tell) => void contents.on("preload-error", (_, path, { message }) => tell({ path, message })),
    console: (tell) =>
      void contents.on("console-message", ({ level, message, sourceId, lineNumber }) =>
        tell({ level, message, source: sourceId, line: lineNumber }),
      ),
  };

  // The host has asked the page before it closes or replaces it. Electron would otherwise leave it open without a word.
  contents.on("will-prevent-unload", (event) => event.preventDefault());
  contents.on("did-finish-load", () => contents.navigationHistory.clear());

  return {
    id: contents.id,
    isDestroyed: () => contents.isDestroyed(),
    // A load failure is reported by the page's event.
    load: (url) => contents.loadURL(url).catch(() => {}),
    reload: () => contents.reloadIgnoringCache(),
    send: (channel, payload) => contents.send(channel, payload),
    lockZoom() {
      const pin = () => contents.setZoomLevel(0);
      pin();
      contents.on("zoom-changed", pin);
      // The limits apply to one document, so they are set again for each new one.
      contents.on("dom-ready", () => void contents.setVisualZoomLevelLimits(1, 1).catch(() => {}));
    },
    openDevTools: () => contents.openDevTools({ mode: "right" }),
    closeDevTools: () => contents.closeDevTools(),
    on: (event, listener) => listening[event](listener),
  };
}

export const guardPage = (contents: WebContents): GuardedPage => ({
  guardNavigation(mayNavigate) {
    contents.on("will-navigate", (navigation) => {
      if (!mayNavigate(navigation.url)) navigation.preventDefault();
    });
    // The navigation is already stopped. The guard is called only so that it logs the address.
    contents.ipc.on(REFUSED_NAVIGATION, (_, url: unknown) => void mayNavigate(String(url)));
  },
  refuseNewWindows: (onRequest) =>
    contents.setWindowOpenHandler(({ url }) => {
      onRequest(url);
      return { action: "deny" };
    }),
  refuseEmbeddedViews: (onRequest) =>
    void contents.on("will-attach-webview", (event) => {
      event.preventDefault();
      onRequest();
    }),
});
