/**
 * Node has four threads for all files. When a shared folder cannot be reached, each access blocks one of them for many
 * seconds, and the till's own files must not wait for that.
 */
const MOST_AT_ONCE = 2;

let running = 0;
const waiting: (() => void)[] = [];

/** Runs a task that reads from an image library's folder, which may be on another computer. */
export async function accessLibrary<T>(task: () => Promise<T>): Promise<T> {
  if (running === MOST_AT_ONCE) await new Promise<void>((resolve) => waiting.push(resolve));
  else running++;
  try {
    return await task();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}
