/*
 * Asks the quit question with a hand-driven clock and with spies for the page and for quitting, so
 * that an answer, a late answer and silence can each be played out.
 */
import { expect, test, vi } from "vitest";
import { createQuitQuestion } from "#main/lifecycle/quit-question.ts";
import { createTestClock } from "#main/testing/clock.ts";

function openTill() {
  const clock = createTestClock();
  const push = vi.fn<() => void>();
  const quit = vi.fn<() => void>();
  return { ...createQuitQuestion({ clock, push, quit }), clock, push, quit };
}

test("a page with typed work keeps the till open, until its user agrees", async () => {
  const { mayQuit, answer, push, quit } = openTill();
  const asked = mayQuit();
  expect(push).toHaveBeenCalledWith("app:may-quit", null);
  answer(false);
  expect(await asked).toBe(false);
  expect(quit).not.toHaveBeenCalled();

  // Awaiting `asked` above let `mayQuit` clear `settle`. Nobody waits for this second answer, so
  // it has to call `quit` itself.
  answer(true);
  expect(quit).toHaveBeenCalledOnce();
  // That quit comes here too, and must not ask again.
  expect(await mayQuit()).toBe(true);
  expect(push).toHaveBeenCalledOnce();
});

test("a page that does not answer cannot keep the till open", async () => {
  const { mayQuit, clock } = openTill();
  const asked = mayQuit();
  clock.pass(2000);
  expect(await asked).toBe(true);
});
