import { act } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type StoredValue, useStoredValue } from "#ui/components/stored-value.ts";
import { renderComponent } from "#ui/components/testing.tsx";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A document whose writes take 10 ms and come back 30 ms later. */
function drawBound({ refuses = false, echoes = true } = {}) {
  const written: string[] = [];
  let control: StoredValue<string>;
  const write = async (text: string) => {
    await new Promise((done) => setTimeout(done, 10));
    if (refuses) throw new Error("refused");
    written.push(text);
    if (echoes) setTimeout(() => show(text), 30);
  };
  function Sample({ stored }: { stored: string }) {
    control = useStoredValue(stored, write);
    return null;
  }
  const { rerender } = renderComponent(<Sample stored="" />);
  const show = (stored: string) => rerender(<Sample stored={stored} />);
  return { written, show, set: (text: string) => act(() => control.set(text)), now: () => control };
}

const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it("loses no letter when its own writes come back late, and writes the newest text last", async () => {
  const { written, set, now } = drawBound();
  let text = "";
  for (const letter of "آستر نخی") {
    text += letter;
    set(text);
    await wait(7);
    expect(now().value).toBe(text);
  }
  await wait(100);
  expect(now().value).toBe(text);
  expect(written.at(-1)).toBe(text);
  expect(written).toEqual([...written].sort((a, b) => a.length - b.length));
});

it("shows changes by others once its own writes are stored", async () => {
  const { show, set, now } = drawBound();
  set("mine");
  await wait(50);
  show("theirs");
  expect(now().value).toBe("theirs");
});

it("does not wait for ever for a write that came back merged with another's", async () => {
  const { show, set, now } = drawBound({ echoes: false });
  set("mine");
  await wait(50);
  show("theirs");
  expect(now().value).toBe("mine");
  await wait(2000);
  expect(now().value).toBe("theirs");
});

it("keeps a refused text and reports that it is not stored", async () => {
  const { set, now } = drawBound({ refuses: true });
  set("mine");
  await wait(5000);
  expect([now().value, now().hasFailed]).toEqual(["mine", true]);
});
