/** All keyboard shortcuts. Screens bind them by name with `useShortcut` and `useCtrlShortcut`. */

interface FunctionKeyShortcut {
  readonly key: string;
  readonly label: string;
}

/** `code` is the physical key, so that the shortcut works with a Persian layout too. */
interface CtrlShortcut {
  readonly code: string;
  readonly label: string;
  readonly ariaKeyShortcuts: string;
}

export const SHORTCUTS = {
  newOrder: { key: "F1", label: "F1" },
  findOrder: { key: "F2", label: "F2" },
  shelves: { key: "F4", label: "F4" },
  returns: { key: "F6", label: "F6" },
  parked: { key: "F7", label: "F7" },
  park: { key: "F8", label: "F8" },
  shortcuts: { key: "F9", label: "F9" },
  /** Takes the order on one screen and settles the cart on another; the two are never shown together. */
  finish: { key: "F10", label: "F10" },
} as const satisfies Record<string, FunctionKeyShortcut>;
export type ShortcutId = keyof typeof SHORTCUTS;

export const CTRL_SHORTCUTS = {
  findOrder: { code: "KeyK", label: "Ctrl+K", ariaKeyShortcuts: "Control+K" },
  switchStaff: { code: "KeyU", label: "Ctrl+U", ariaKeyShortcuts: "Control+U" },
  clock: { code: "KeyT", label: "Ctrl+T", ariaKeyShortcuts: "Control+T" },
} as const satisfies Record<string, CtrlShortcut>;
export type CtrlShortcutId = keyof typeof CTRL_SHORTCUTS;

const FUNCTION_KEY = /^F([1-9]|1[0-2])$/;
/** Taken by the window: find next, reload, full screen, developer tools. */
const RESERVED: readonly string[] = ["F3", "F5", "F11", "F12"];
const LETTER_KEY = /^Key[A-Z]$/;
/** Search boxes, editing, reloading and quitting. */
const CTRL_TAKEN: readonly string[] = ["KeyF", "KeyB", "KeyZ", "KeyY", "KeyX", "KeyC", "KeyV", "KeyA", "KeyR", "KeyQ"];

/** Throws for a reserved key, and for a key that two shortcuts share. */
export function checkShortcuts(
  shortcuts: Readonly<Record<string, FunctionKeyShortcut>> = SHORTCUTS,
  ctrlShortcuts: Readonly<Record<string, CtrlShortcut>> = CTRL_SHORTCUTS,
): void {
  const holders = new Map<string, string>();
  for (const [id, { code }] of Object.entries(ctrlShortcuts)) {
    const binding = `Ctrl shortcut "${id}" binds "${code}"`;
    if (!LETTER_KEY.test(code)) throw new Error(`${binding}, which is not a letter. See app/shortcuts.`);
    if (CTRL_TAKEN.includes(code)) throw new Error(`${binding}, which is taken. See app/shortcuts.`);
    const holder = holders.get(code);
    if (holder) throw new Error(`Ctrl shortcuts "${holder}" and "${id}" both bind "${code}". See app/shortcuts.`);
    holders.set(code, id);
  }
  for (const [id, { key }] of Object.entries(shortcuts)) {
    const binding = `Shortcut "${id}" binds "${key}"`;
    if (!FUNCTION_KEY.test(key)) throw new Error(`${binding}, which is not a function key. See app/shortcuts.`);
    if (RESERVED.includes(key)) throw new Error(`${binding}, which is reserved. See app/shortcuts.`);
    const holder = holders.get(key);
    if (holder) throw new Error(`Shortcuts "${holder}" and "${id}" both bind "${key}". See app/shortcuts.`);
    holders.set(key, id);
  }
}

checkShortcuts();
