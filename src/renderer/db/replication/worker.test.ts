import { expect, onTestFinished, test } from "vitest";
import { Worker } from "#ui/db/replication/worker.ts";

function startWorker() {
  const runs: ((outcome: "done" | "retry") => void)[] = [];
  const job = () => new Promise<"done" | "retry">((resolve) => runs.push(resolve));
  const worker = new Worker(job, () => {});
  onTestFinished(() => worker.stop());
  return { worker, end: (run: number, outcome: "done" | "retry") => runs[run]?.(outcome) };
}

test("a run that was under way when it was asked for does not count", async () => {
  const { worker, end } = startWorker();
  worker.wake();
  const isDone = worker.runAnew();
  end(0, "done");
  expect(await Promise.race([isDone, new Promise((resolve) => setTimeout(resolve, 0, "waits"))])).toBe("waits");
  end(1, "done");
  expect(await isDone).toBe(true);
});

test("a run that fails, follows a failed one or is stopped resolves to false", async () => {
  const { worker, end } = startWorker();
  const [first, second] = [worker.runAnew(), worker.runAnew()];
  end(0, "retry");
  expect(await Promise.all([first, second])).toEqual([false, false]);

  const stopped = worker.runAnew();
  worker.stop();
  end(1, "done");
  expect(await Promise.all([stopped, worker.runAnew()])).toEqual([false, false]);
});
