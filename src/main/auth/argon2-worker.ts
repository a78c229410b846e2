import { parentPort } from "node:worker_threads";
import { argon2id } from "hash-wasm";
import type { Argon2Answer, Argon2Job } from "#main/auth/argon2.ts";
import { messageOf } from "#main/log/reason.ts";
import { createQueue } from "#shared/utils/queue.ts";

/** A program of its own, run in a thread: a password takes a tenth of a second, and the host answers everybody else. */
const port = parentPort;
if (!port) throw new Error("This program runs as a worker thread of the till.");

// Each computation holds as much memory as its cost says.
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
