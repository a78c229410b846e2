import type { Clock } from "#main/clock.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";

/** A page that is hung or has failed must not keep the till open. */
const ANSWER_LIMIT_MS = 2000;

interface QuitQuestionOptions {
  readonly clock: Clock;
  readonly push: typeof pushToRenderer;
  readonly quit: () => void;
}

/** Lets the page keep the till open while something is typed there that would be lost. */
export interface QuitQuestion {
  readonly mayQuit: () => Promise<boolean>;
  /** After `false` the page asks its user, and may answer `true` later: the till then quits. */
  readonly answer: (mayQuit: boolean) => void;
}

export function createQuitQuestion({ clock, push, quit }: QuitQuestionOptions): QuitQuestion {
  let settle: ((mayQuit: boolean) => void) | undefined;
  let isAgreed = false;

  return {
    async mayQuit() {
      if (isAgreed) return true;
      const answered = new Promise<boolean>((resolve) => (settle = resolve));
      const cancelLimit = clock.after(ANSWER_LIMIT_MS, () => {
        logger.warn("app", "quitting although the page did not answer");
        settle?.(true);
      });
      push("app:may-quit", null);
      const mayQuit = await answered;
      cancelLimit();
      settle = undefined;
      return mayQuit;
    },
    answer(mayQuit) {
      isAgreed = mayQuit;
      if (settle) settle(mayQuit);
      else if (mayQuit) quit();
    },
  };
}
