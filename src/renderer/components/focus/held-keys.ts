import { typesText } from "#ui/components/scans.ts";

type Holds = (target: EventTarget | undefined) => boolean;

const actions = new Set<Holds>();

/** Longer than a slow till needs. What is pressed later is meant for what stands on the screen. */
const LONGEST_HOLD_MS = 3000;

/** Whether an action still ignores the keys that come to the control. */
export const areKeysHeldFor: Holds = (control) => [...actions].some((holds) => holds(control));

/**
 * For an action that reads something before it shows a dialog, another screen or a message. The keys that come meanwhile
 * were meant for that, and are ignored: they would press the button once more, or change the order that is about to be
 * paid.
 */
export async function withKeysHeld<Result>(action: () => Promise<Result>, framesAfter = 3): Promise<Result> {
  const focused = document.activeElement;
  let isRunning = true;
  const holds: Holds = (target) => isRunning || target === focused;
  const stopIgnoring = ignoreKeys(({ target }) => holds(target ?? undefined));
  actions.add(holds);
  function release() {
    actions.delete(holds);
    stopIgnoring();
  }
  // The till must not stay deaf while the database doesn't answer.
  setTimeout(release, LONGEST_HOLD_MS);
  try {
    return await action();
  } finally {
    isRunning = false;
    void focusHasLeft(focused, framesAfter).then(release);
  }
}

/**
 * For a key that opens another screen. That is rendered some time after the router has answered, on a slow till long after,
 * and takes the focus then. An Enter that came earlier pressed a link of the menu, and led back.
 */
export function openScreen(navigate: () => void | Promise<void>): Promise<void> {
  keepTyping();
  return withKeysHeld(async () => navigate(), 200);
}

/**
 * What is typed before a control of the new screen has the focus goes into that. While the screen loads, the focus is on the
 * region around it.
 */
function keepTyping(): void {
  const waiting = new AbortController();
  const options = { signal: waiting.signal, capture: true };
  setTimeout(() => waiting.abort(), LONGEST_HOLD_MS);
  let typed = "";
  function keep(event: KeyboardEvent) {
    if (event.key === " " || typesText(event)) {
      typed += event.key;
      event.preventDefault();
    }
    // Such as the Enter of a scan, which is used or named as a whole, or the key of yet another screen.
    else if (event.key !== "Shift" && !event.repeat) waiting.abort();
  }
  function pass({ target }: FocusEvent) {
    if (!(target instanceof Element && target.matches("a, button, input, textarea"))) return;
    waiting.abort();
    // Beside a focused button, such as that of a question, the text would go into the field that had the caret last.
    if (!typed || !target.matches("input, textarea")) return;
    // After what the field does when it gets the focus, and before the next key.
    queueMicrotask(() => document.execCommand("insertText", false, typed));
  }
  // Before the scanner's keys are read, which can move the focus.
  window.addEventListener("keydown", keep, options);
  window.addEventListener("focusin", pass, options);
}

/**
 * For a dialog, which gets the focus a frame after it opens. Escape closes it already. What is typed on a button stays: it
 * may be a scan, which finds the dialog's scan box.
 */
export function holdKeysOf(opener: Element | null): () => void {
  if (!opener || opener === document.body) return () => {};
  const isField = opener.matches("input, textarea");
  return ignoreKeys((event) => event.target === opener && event.key !== "Escape" && (isField || !typesText(event)));
}

function ignoreKeys(isIgnored: (event: KeyboardEvent) => boolean): () => void {
  const listening = new AbortController();
  const ignore = (event: KeyboardEvent) => {
    if (!isIgnored(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener("keydown", ignore, { signal: listening.signal, capture: true });
  return () => listening.abort();
}

/** React has yet to render what the action has set, and the focus follows a frame or two later, or stays. */
async function focusHasLeft(control: Element | null, longest: number): Promise<void> {
  for (let frames = 0; frames < longest && document.activeElement === control; frames++) {
    await new Promise(requestAnimationFrame);
  }
}
