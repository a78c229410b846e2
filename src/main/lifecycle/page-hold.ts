/** The page holds this while it may have edits to save when the till is closed. */
export interface PageHold {
  readonly set: (isHeld: boolean) => void;
  readonly whenReleased: () => Promise<void>;
}

export function createPageHold(): PageHold {
  let released = Promise.resolve();
  let release: (() => void) | undefined;
  return {
    set(isHeld) {
      if (isHeld && !release) released = new Promise((resolve) => (release = resolve));
      if (isHeld) return;
      release?.();
      release = undefined;
    },
    whenReleased: () => released,
  };
}
