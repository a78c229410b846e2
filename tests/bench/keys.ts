import type { Cashier } from "../cashier.ts";

export const textOf = (selector: string) => `document.querySelector(${JSON.stringify(selector)})?.textContent`;

/** From the key to the end of the first frame in which `watched`, an expression in the page, has another value. */
export async function timeKey({ page }: Cashier, key: string, watched: string): Promise<number> {
  await page.evaluate(`{
    const before = ${watched};
    window.timed = new Promise((done, fail) => addEventListener("keydown", ({ timeStamp }) => {
      setTimeout(() => fail(new Error("${key} changed nothing.")), 30000);
      const look = () => (${watched}) === before ? requestAnimationFrame(look) : setTimeout(() => done(performance.now() - timeStamp));
      requestAnimationFrame(look);
    }, { capture: true, once: true }));
    undefined;
  }`);
  await page.keyboard.press(key);
  return page.evaluate<number>("window.timed");
}

export const median = (times: readonly number[]) =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? NaN;
