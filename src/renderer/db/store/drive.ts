import { appError } from "#shared/errors.ts";
import { type Operation, StoreRequest, type Steps } from "#ui/db/store/port.ts";

interface Driver<T> {
  /** Carries an operation out and hands its answer on, at once or later. */
  readonly perform: (operation: Operation, answer: (value: unknown) => void) => void;
  readonly finish: (value: T) => void;
  /** Must undo the transaction. */
  readonly fail: (error: unknown) => void;
}

/** Runs a transaction's steps without a single promise: only the store itself can make them wait. */
export function drive<T>(start: () => Steps<T>, { perform, finish, fail }: Driver<T>): void {
  let steps: Steps<T>;

  const advance = (answer?: unknown): void => {
    try {
      for (let input = answer; ;) {
        const step = steps.next(input);
        if (step.done) return finish(step.value);
        const outcome = attempt(requestOf(step.value).operation);
        if (!outcome) return;
        input = outcome.value;
      }
    } catch (error) {
      fail(error);
    }
  };

  /** An answer given at once is returned, so that a long run of them doesn't nest. */
  const attempt = (operation: Operation): { readonly value: unknown } | undefined => {
    let given: { readonly value: unknown } | undefined;
    let isWaiting = false;
    perform(operation, (value) => {
      if (isWaiting) advance(value);
      else given = { value };
    });
    isWaiting = true;
    return given;
  };

  try {
    steps = start();
    if (typeof steps?.next !== "function") throw notARequest();
  } catch (error) {
    return fail(error);
  }
  advance();
}

function requestOf(value: unknown): StoreRequest {
  if (value instanceof StoreRequest) return value;
  throw notARequest();
}

const notARequest = () =>
  appError(
    "INTERNAL_ERROR",
    "A transaction may wait for the store alone: write its steps as a generator, with yield* before each of them. Nothing was written.",
  );
