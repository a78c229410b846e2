import { contextBridge, ipcRenderer, type IpcRendererEvent } from "electron";
import { BRIDGE_KEY } from "#bridge/channels.ts";
import { createPageBridge } from "#bridge/page/expose.ts";
import { REFUSED_NAVIGATION } from "#main/shell/electron/channels.ts";

// Runs in an isolated world: the page gets the bridge and no other access to the platform.
contextBridge.exposeInMainWorld(
  BRIDGE_KEY,
  createPageBridge({
    invoke: (channel, request) => ipcRenderer.invoke(channel, request),
    send: (channel, payload) => ipcRenderer.send(channel, payload),
    listen(channel, listener) {
      const forward = (_: IpcRendererEvent, payload: unknown) => listener(payload);
      ipcRenderer.on(channel, forward);
      return () => {
        ipcRenderer.off(channel, forward);
      };
    },
  }),
);

// Electron's `will-navigate` does not fire for `about:blank`, which would leave an empty window.
navigation.addEventListener("navigate", (event) => {
  const { url } = event.destination;
  if (!url.startsWith("about:")) return;
  event.preventDefault();
  ipcRenderer.send(REFUSED_NAVIGATION, url);
});
