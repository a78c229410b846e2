export type Queue = <T>(task: () => Promise<T>) => Promise<T>;

/** Runs tasks one at a time, in the order they were added. A task that fails does not block the next. */
export function createQueue(): Queue {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = last.then(task, task);
    last = result;
    return result;
  };
}
