import { typesText } from "#ui/components/scans.ts";

const held: (Element | null)[] = [];

export const areKeysHeldFor = (control: EventTarget | undefined): boolean =>
  control !== document.body && held.some((one) => one === control);

/**
 * Ignores the keys of a control that is about to lose the focus, until the returned function is called: they were meant
 * for what comes, and would press the button once more. What is typed on a button stays, because it may be a scan.
 */
export function holdKeysOf(control: Element | null): () => void {
  const isField = control?.matches("input, textarea");
  function ignore(event: KeyboardEvent) {
    if (event.target !== control || control === document.body || event.key === "Escape") return;
    if (typesText(event) && !isField) return;
    event.preventDefault();
    event.stopPropagation();
  }
  held.push(control);
  document.addEventListener("keydown", ignore, { capture: true });
  return () => {
    held.splice(held.indexOf(control), 1);
    document.removeEventListener("keydown", ignore, { capture: true });
  };
}

/** For an action that reads something before it shows a dialog, another screen or a message. */
export async function withKeysHeld<Result>(action: () => Promise<Result>): Promise<Result> {
  const focused = document.activeElement;
  const release = holdKeysOf(focused);
  try {
    return await action();
  } finally {
    void focusHasLeft(focused).then(release);
  }
}

/** React has yet to render what the action has set, and the focus follows a frame or two later, or stays. */
async function focusHasLeft(control: Element | null): Promise<void> {
  for (let frames = 0; frames < 3 && document.activeElement === control; frames++) {
    await new Promise(requestAnimationFrame);
  }
}
