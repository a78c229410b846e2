import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { parseLibraryText } from "#shared/business/tappe/library-file.ts";
import { declaredPixels } from "#ui/images/declared-size.ts";
import { traceFolder } from "#ui/images/trace-folder.ts";
import type { TraceRequest } from "#ui/images/trace-job.ts";
import { TracePool } from "#ui/images/trace-pool.ts";

let workers: HeldWorker[] = [];

/** Answers only when the test says so. */
class HeldWorker extends EventTarget {
  request!: TraceRequest;
  isEnded = false;

  constructor() {
    super();
    workers.push(this);
  }

  postMessage(request: TraceRequest): void {
    this.request = request;
  }

  terminate(): void {
    this.isEnded = true;
  }

  reply(reply: object = { kind: "border", tile: { paths: ["M0 0 Z"] } }): void {
    this.dispatchEvent(new MessageEvent("message", { data: { jobId: this.request.jobId, ...reply } }));
  }
}

const files = (...names: string[]) => names.map((name) => new File([], name));
const run = (pool: TracePool, name: string) =>
  pool.run(new File([], name), name, name).then(
    () => "traced",
    (error: Error) => error.message,
  );

beforeEach(() => {
  workers = [];
  vi.useFakeTimers();
  vi.stubGlobal("Worker", HeldWorker);
  vi.stubGlobal("navigator", { hardwareConcurrency: 3 });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a job that hangs, crashes or fails affects no other, and a replaced worker's results are ignored", async () => {
  const pool = new TracePool(1);
  const outcomes = Promise.all(["a", "b", "c", "d", "e", "f"].map((name) => run(pool, name)));
  vi.advanceTimersByTime(120_000);
  workers[0]!.reply();
  workers[0]!.dispatchEvent(Object.assign(new Event("error"), { message: "late" }));
  workers[1]!.dispatchEvent(new Event("error"));
  workers[2]!.reply({ error: "no ink found" });
  workers[2]!.reply();
  pool.cancel();
  expect(await outcomes).toEqual([
    "took too long",
    "worker crashed",
    "no ink found",
    "traced",
    "cancelled",
    "cancelled",
  ]);
  expect([workers.map(({ isEnded }) => isEnded), vi.getTimerCount()]).toEqual([[true, true, true], 0]);
  const later = run(pool, "g");
  workers[3]!.reply();
  expect(await later).toBe("traced");
});

test("a folder is traced in the order of its numbers, and a stop keeps what was done", async () => {
  const stop = new AbortController();
  const onProgress = vi.fn<(done: number, total: number) => void>();
  const folder = files("10.png", "Rose.JPEG", "2.png", "a.tif", "1.webp", "3.jpg");
  const result = traceFolder(folder, { signal: stop.signal, onProgress });
  workers[1]!.reply({ error: "no ink found" });
  workers[1]!.reply({ tile: { paths: ["M".repeat(1_000_001)] } });
  workers[1]!.reply();
  workers[0]!.reply();
  await vi.waitFor(() => expect(onProgress).toHaveBeenLastCalledWith(4, 5));
  stop.abort();
  const { libraryText, ...counts } = await result;
  const failures = [
    { fileName: "2.png", reason: "no ink found" },
    { fileName: "3.jpg", reason: "too much detail" },
  ];
  expect(counts).toEqual({ traced: 2, skipped: 1, failures });
  expect(JSON.parse(libraryText!).tiles).toMatchObject([
    { id: "upload-0", code: "1", kind: "border" },
    { id: "upload-3", code: "10" },
  ]);
  expect(onProgress).toHaveBeenLastCalledWith(5, 5);
  expect(workers.map(({ isEnded }) => isEnded)).toEqual([true, true]);
});

test("a folder that holds more than one import takes is traced as far as that goes", async () => {
  const result = traceFolder(files(...Array.from({ length: 40 }, (_, n) => `${n}.png`)));
  const tile = { widthUnits: 9, heightUnits: 9, paths: ["M0 0 L1 1 Z".padEnd(890_000)] };
  for (let n = 0; n < 39; n++) {
    workers[0]!.reply({ kind: "motif", tile });
    await vi.advanceTimersByTimeAsync(0);
  }
  workers[1]!.reply({ kind: "motif", tile });
  const { libraryText = "", traced, failures } = await result;
  expect(parseLibraryText(libraryText)).toMatchObject({ ok: true, tiles: { length: traced } });
  expect([traced, failures.length]).toEqual([29, 11]);
  expect(new Set(failures.map(({ reason }) => reason))).toEqual(new Set(["too many pictures for one import"]));
});

test("nothing starts without pictures, or after the stop", async () => {
  expect(await traceFolder(files("a.txt"))).toEqual({ traced: 0, failures: [], skipped: 1 });
  expect(await traceFolder(files("a.png"), { signal: AbortSignal.abort() })).toMatchObject({ traced: 0, failures: [] });
  expect(workers).toEqual([]);
});

test("a JPEG's size is found behind its other segments", () => {
  const header = [0xff, 0xd8, 0xff, 0xc4, 0, 4, 9, 9, 0xff, 0xff, 0xc2, 0, 17, 8, 1, 0, 0, 3];
  expect(declaredPixels(Uint8Array.from([...header, ...new Uint8Array(12)]).buffer)).toBe(256 * 3);
});
