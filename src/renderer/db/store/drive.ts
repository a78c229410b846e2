import { appError } from "#shared/errors.ts";
import { type Operation, StoreRequest, type Steps } from "#ui/db/store/port.ts";

interface Driver<T> {
  /** Performs an operation and passes its result to `answer`, synchronously or later. */
  readonly perform: (operation: Operation, answer: (value: unknown) => void) => void;
  readonly finish: (value: T) => void;
  /** Must roll the transaction back. */
  readonly fail: (error: unknown) => void;
}

/** Runs the steps of a transaction without promises, so that they can wait for nothing but the store. */
export function drive<T>(start: () => Steps<T>, { perform, finish, fail }: Driver<T>): void {
  let steps: Steps<T> | undefined;

  /** Loops while results come synchronously, so that many of them do not overflow the stack. */
  const advance = (answer?: unknown): void => {
    let input: { readonly value: unknown } | undefined = { value: answer };
    try {
      steps ??= begin(start);
      while (input) {
        const step = steps.next(input.value);
        if (step.done) finish(step.value);
        input = step.done ? undefined : ask(step.value);
      }
    } catch (error) {
      fail(error);
    }
  };

  const ask = (request: unknown): { readonly value: unknown } | undefined => {
    if (!(request instanceof StoreRequest)) throw notARequest();
    let given: { readonly value: unknown } | undefined;
    let isLate = false;
    perform(request.operation, (value) => {
      if (isLate) advance(value);
      else given = { value };
    });
    isLate = true;
    return given;
  };

  advance();
}

function begin<T>(start: () => Steps<T>): Steps<T> {
  const steps = start();
  if (typeof steps?.next !== "function") throw notARequest();
  return steps;
}

const notARequest = () =>
  appError(
    "INTERNAL_ERROR",
    "A transaction may wait for the store only: write its steps as a generator, with yield* before each of them. Nothing was written.",
  );
