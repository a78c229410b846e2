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
    void wait().finally(() => {
      wait = undefined;
      app.quit();
    });
  }

  return {
    hold,
    beforeQuit: (wanted: () => Promise<void>): void => {
      wait = wanted;
      app.on("before-quit", hold);
    },
  };
}
