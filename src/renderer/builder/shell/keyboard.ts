import { isTyping, keyOf } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { toggleShortcuts } from "#ui/builder/shell/shortcuts.ts";
import type { Store } from "#ui/builder/store/store.ts";

interface KeyActions {
  /** 0 is the whole sheet, any other number the piece at that place of the frame bar. */
  pickFrame(number: number): void;
  openExport(): void;
}

/** The keys of the builder as a whole. The canvas and the panel fold have seen the event before. */
export function handleKey(inst: Inst, actions: KeyActions, event: KeyboardEvent): void {
  const typing = isTyping(event.target);
  if (inst.chrome.help && !typing && isHelpKey(event)) {
    event.preventDefault();
    toggleShortcuts(inst);
  } else if (inst.modalOpen()) {
    // It closes the builder's dialog, and must not also close one of the host's around the builder.
    if (event.key === "Escape") event.stopPropagation();
  } else if (event.ctrlKey || event.metaKey) {
    if (runCommand(inst, actions, event, typing)) event.preventDefault();
  } else if (!typing && !event.altKey) {
    runPlainKey(inst, actions, event);
  }
}

const isHelpKey = ({ key, code, shiftKey }: KeyboardEvent) =>
  key === "?" || key === "؟" || (code === "Slash" && shiftKey);

/** Returns whether the key was a command. A field keeps its own undo. */
function runCommand({ store, chrome }: Inst, actions: KeyActions, event: KeyboardEvent, typing: boolean): boolean {
  const key = keyOf(event);
  if (key === "e" && chrome.exportButton) actions.openExport();
  else if (typing) return false;
  else if (key === "y" || (key === "z" && event.shiftKey)) store.redo();
  else if (key === "z") store.undo();
  else if (key === "l" && event.shiftKey && !store.readOnly) store.toggleLock(store.activeLockId);
  else return false;
  return true;
}

function runPlainKey(inst: Inst, actions: KeyActions, event: KeyboardEvent): void {
  const { store } = inst;
  const key = keyOf(event);
  const [, digit] = /^Digit(\d)$/.exec(event.code) ?? [];
  if (key === "f") inst.fit();
  else if (key === "o") store.setViewOutlines(!store.prefs.viewOutlines);
  else if (key === "l") store.setShowLinks(!store.showLinks);
  else if (key === "escape") stepBack(store, event);
  else if (digit && !event.shiftKey) actions.pickFrame(Number(digit));
  else if ((key === "delete" || key === "backspace") && store.selectedLaneId && !store.picking) {
    store.assign(store.selectedLaneId, null);
  }
}

/** The host receives Escape only when the builder has nothing left to cancel or deselect. */
function stepBack(store: Store, event: KeyboardEvent): void {
  if (store.pickMode) store.endPick();
  else if (store.swapMode) store.cancelSwap();
  else if (store.selectedLaneId || store.selectedFrameId || store.picking) store.selectUp();
  else return;
  event.stopPropagation();
}
