import type { App, Event } from "electron";

/** Electron's events cannot be awaited, so the quit is cancelled and requested again when the wait is over. */
export function createQuitHold(app: Pick<App, "on" | "quit">) {
  let wait: (() => Promise<void>) | undefined;
  let isWaiting = false;

  function hold(event: Event): void {
    if (!wait) return;
    event.preventDefault();
    if (isWaiting) return;
    isWaiting = true;
    // A later turn of the event loop: with nothing to wait for, the promise settles while Electron is still handling
    // this event, and the cancellation would then undo the new quit as well.
    void wait().finally(() => setImmediate(quit));
  }

  function quit(): void {
    wait = undefined;
    app.quit();
  }

  return {
    hold,
    beforeQuit: (wanted: () => Promise<void>): void => {
      wait = wanted;
      app.on("before-quit", hold);
    },
  };
}
