import type { FromPage, ToPage } from "#main/shell/chromium/wire.ts";

type SendToHost = (message: FromPage) => void;
let shortcuts: readonly string[] = [];

/** Disables the browser features that a till must not have, where the host cannot do that from outside the page. */
export function installPageGuards(sendToHost: SendToHost): void {
  guardNavigation(sendToHost);
  guardLinks(sendToHost);
  guardKeys(sendToHost);
  reportPermissions(sendToHost);
  document.addEventListener("visibilitychange", () => sendToHost({ type: "hidden", isHidden: document.hidden }));
}

export function applySettings(settings: Extract<ToPage, { type: "settings" }>): void {
  shortcuts = settings.shortcuts;
  const { title } = settings;
  if (title === null) return;
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", () => pinTitle(title));
  else pinTitle(title);
}

function pinTitle(title: string): void {
  const pin = () => {
    if (document.title !== title) document.title = title;
  };
  pin();
  new MutationObserver(pin).observe(document.head, { childList: true, subtree: true, characterData: true });
}

/** The host checks every address that is fetched, but never sees others such as `mailto:` or `about:blank`. */
function guardNavigation(sendToHost: SendToHost): void {
  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (/^https?:/.test(url)) return;
    event.preventDefault();
    if (url.startsWith("app:")) location.assign(url.replace("app:", "https:"));
    else sendToHost({ type: "refused-navigation", url });
  });
}

/** A link clicked with the middle button, or with a key held down, opens a window of the browser's own. */
function guardLinks(sendToHost: SendToHost): void {
  const guard = (event: MouseEvent) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    const opensWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!link?.href || !opensWindow || event.defaultPrevented) return;
    event.preventDefault();
    sendToHost({ type: "refused-window", url: link.href });
  };
  window.addEventListener("click", guard);
  window.addEventListener("auxclick", guard);
}

const MENU_KEYS: Readonly<Record<string, string>> = {
  q: "quit",
  r: "reload",
  f5: "reload",
  "shift+r": "forceReload",
  "shift+f5": "forceReload",
  "shift+i": "toggleDevTools",
  f12: "toggleDevTools",
};
const EDITING_KEYS = /^(shift\+)?([acvxyz]|arrow\w+|home|end|backspace|delete|insert|enter)$/;

/**
 * Blocks the browser's own shortcuts, except those for editing and those of the menu: none may print, zoom or open a
 * tab.
 */
function guardKeys(sendToHost: SendToHost): void {
  const guard = (event: KeyboardEvent) => {
    const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey;
    if (!isCommand && !/^F\d+$/.test(event.key)) return;
    // On a Persian layout `event.key` is a Persian letter, but the browser's shortcuts use the Latin letter of the same
    // key.
    const letter = /^Key[A-Z]$/.test(event.code) && !/^[a-z]$/i.test(event.key) ? event.code.slice(3) : event.key;
    const key = `${event.shiftKey ? "shift+" : ""}${letter.toLowerCase()}`;
    const role = MENU_KEYS[key];
    if (role ? !shortcuts.includes(role) : !EDITING_KEYS.test(key)) event.preventDefault();
    else if (role === "quit") sendToHost({ type: "quit" });
  };
  // Moves the guard after all other listeners on every key press, because the till's shortcuts ignore a prevented
  // event.
  const stepBack = () => {
    window.removeEventListener("keydown", guard);
    window.addEventListener("keydown", guard);
  };
  window.addEventListener("keydown", stepBack, { capture: true });
  const refuseZoom = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  window.addEventListener("wheel", refuseZoom, { passive: false });
}

/** The browser denies permissions silently, so the functions that request them are wrapped to report each request. */
function reportPermissions(sendToHost: SendToHost): void {
  const questions: readonly (readonly [object | undefined, string, string])[] = [
    [globalThis.MediaDevices?.prototype, "getUserMedia", "media"],
    [globalThis.MediaDevices?.prototype, "getDisplayMedia", "display-capture"],
    [globalThis.Geolocation?.prototype, "getCurrentPosition", "geolocation"],
    [globalThis.Geolocation?.prototype, "watchPosition", "geolocation"],
    [globalThis.Notification, "requestPermission", "notifications"],
    [globalThis.Clipboard?.prototype, "read", "clipboard-read"],
    [globalThis.Clipboard?.prototype, "readText", "clipboard-read"],
    [globalThis.Navigator.prototype, "requestMIDIAccess", "midi"],
  ];
  for (const [holder, method, name] of questions) {
    const original: unknown = holder && Reflect.get(holder, method);
    if (!holder || typeof original !== "function") continue;
    const ask = function (this: unknown, ...input: unknown[]): unknown {
      sendToHost({ type: "permission", name });
      return Reflect.apply(original, this, input);
    };
    Reflect.set(holder, method, ask);
  }
}
