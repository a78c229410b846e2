/*
 * Runs the drive watcher on a test clock with scripted answers, and checks that it pushes changes
 * rather than every look.
 */
import { expect, test, vi } from "vitest";
import { watchDrive } from "#main/backup/full-drive.ts";
import { createTestClock } from "#main/testing/clock.ts";

test("the page is told once when its drive becomes full, and once when there is room again", async () => {
  const clock = createTestClock();
  const push = vi.fn<(channel: string, payload: unknown) => void>();
  const isFull = vi.fn<() => Promise<boolean>>(async () => false);
  // The looks see false, true, true, then a failure that keeps the last state, then false: two
  // changes, so two pushes.
  isFull.mockResolvedValueOnce(false).mockResolvedValueOnce(true).mockResolvedValueOnce(true);
  isFull.mockRejectedValueOnce(new Error("The drive does not answer."));
  watchDrive("", { clock, push, isFull });
  for (let look = 0; look < 6; look++) {
    // oxlint-disable-next-line no-await-in-loop -- one look at a time
    await clock.untilAwaited(2000);
    clock.pass(2000);
  }
  expect(push.mock.calls).toEqual([
    ["app:disk-full", true],
    ["app:disk-full", false],
  ]);
});
