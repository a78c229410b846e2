export type Queue = <T>(task: () => Promise<T>) => Promise<T>;

/** Runs tasks strictly one after another, in the order asked for. A task that fails does not hold up the next. */
export function createQueue(): Queue {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = last.then(task, task);
    last = result;
    return result;
  };
}
