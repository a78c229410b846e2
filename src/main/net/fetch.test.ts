/*
 * Checks the time limits of `fetchWhole` against a local test server. The answering function gets
 * the same clock that the request waits on, so it decides how much time passes before and between
 * its writes, and no test really waits.
 */
import type { ServerResponse } from "node:http";
import { expect, test } from "vitest";
import { fetchWhole } from "#main/net/fetch.ts";
import { createTestClock } from "#main/testing/clock.ts";
import { startTestServer } from "#main/testing/server.ts";

const SILENCE_MS = 20_000;

type Clock = ReturnType<typeof createTestClock>;

async function ask(answer: (response: ServerResponse, clock: Clock) => unknown, body?: string) {
  const clock = createTestClock();
  const server = await startTestServer((_, response) => answer(response, clock));
  const init = body === undefined ? {} : { method: "POST", body };
  return fetchWhole({ netFetch: fetch, clock }, server.origin, init, SILENCE_MS);
}

test("an answer that keeps coming may take minutes, and is read whole", async () => {
  // Each of these letters takes two bytes in UTF-8, so sending single bytes also cuts characters
  // in half, which the decoder has to join again.
  const text = "خیاطی در زاهدان";
  const answer = await ask(async (response, clock) => {
    for (const byte of Buffer.from(text)) {
      // Each byte is sent once the one before it has started the wait anew.
      await clock.untilAwaited(SILENCE_MS);
      // One millisecond less than the limit for each of the 28 bytes, more than nine minutes in
      // all.
      clock.pass(SILENCE_MS - 1);
      response.write(Buffer.of(byte));
    }
    response.end();
  });
  expect(answer).toMatchObject({ ok: true, text });
});

test("an answer that stops coming fails", async () => {
  const stopped = ask(async (response, clock) => {
    response.write("{");
    await clock.untilAwaited(SILENCE_MS);
    clock.pass(SILENCE_MS);
  });
  await expect(stopped).rejects.toThrow("nothing came for 20 seconds");
});

test("a long request has the time that it takes on a slow line, a short one does not", async () => {
  const answerAfter = (ms: number) => (response: ServerResponse, clock: Clock) => {
    clock.pass(ms);
    response.end("taken");
  };
  // 1.5 MB take 47 seconds at 256 kbit/s.
  expect(await ask(answerAfter(60_000), "x".repeat(1_500_000))).toMatchObject({ text: "taken" });
  // The long body was given 20,000 + 1,500,000 / 8 = 207,500 ms. One byte adds floor(1 / 8) = 0,
  // so 60,000 ms are too many here.
  await expect(ask(answerAfter(60_000), "x")).rejects.toThrow("nothing came for 20 seconds");
});
