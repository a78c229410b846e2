import { parentPort } from "node:worker_threads";
import { argon2id } from "hash-wasm";
import type { Argon2Answer, Argon2Job } from "#main/auth/argon2.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** Runs in a worker thread: hashing a password takes a tenth of a second, which would block the host. */
const port = parentPort;
if (!port) throw new Error("This program runs as a worker thread of the till.");

// One at a time, because each computation holds its full memory cost.
const inTurn = createQueue();

port.on("message", ({ id, ...job }: Argon2Job) => {
  void inTurn(async () => {
    let answer: Argon2Answer;
    try {
      answer = { id, output: await argon2id({ ...job, outputType: "binary" }) };
    } catch (error) {
      answer = { id, refused: messageOf(error) };
    }
    port.postMessage(answer);
  });
});
