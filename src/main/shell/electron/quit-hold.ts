import type { App, Event } from "electron";
import type { QuitSteps } from "#main/shell/shell.ts";

/** Electron's events cannot be awaited, so the quit is cancelled and requested again when the steps are done. */
export function createQuitHold(app: Pick<App, "on" | "quit">) {
  let steps: QuitSteps | undefined;
  let isAsking = false;
  let isFinishing = false;

  function hold(event: Event): void {
    if (!steps) return;
    event.preventDefault();
    if (!isAsking && !isFinishing) void ask(steps);
  }

  async function ask({ mayQuit, finishWork }: QuitSteps): Promise<void> {
    isAsking = true;
    const agreed = await mayQuit();
    isAsking = false;
    if (agreed) finish(finishWork);
  }

  function finish(finishWork: QuitSteps["finishWork"]): void {
    if (isFinishing) return;
    isFinishing = true;
    // A later turn of the event loop: with nothing to wait for, the promise settles while Electron is still handling
    // this event, and the cancellation would then undo the new quit as well.
    void finishWork().finally(() => setImmediate(quit));
  }

  function quit(): void {
    steps = undefined;
    app.quit();
  }

  /** For the end of the computer's session, which waits for work but for nobody's answer. */
  function holdUnasked(event: Event): void {
    if (!steps) return;
    event.preventDefault();
    finish(steps.finishWork);
  }

  return {
    hold,
    holdUnasked,
    beforeQuit: (wanted: QuitSteps): void => {
      steps = wanted;
      app.on("before-quit", hold);
    },
  };
}
