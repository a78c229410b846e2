import { expect, onTestFinished, test, vi } from "vitest";
import { BRIDGE_KEY } from "#bridge/channels.ts";
import type { PrintPayload } from "#bridge/contract.ts";
import { samplePapers } from "#bridge/testing/sample-papers.ts";
import { run } from "#print/run.ts";

test("a receipt with a logo can be printed from a window that gets no animation frames", async () => {
  const { job, receipt } = samplePapers("en");
  const payload: PrintPayload = {
    job: job(receipt),
    paper: null,
    preview: false,
    previewIndex: 1,
    previewCount: 1,
  };
  const invoke = vi.fn<(channel: string) => unknown>(async (channel) => ({
    ok: true,
    value: channel === "print:payload" ? payload : null,
  }));
  vi.stubGlobal(BRIDGE_KEY, { invoke });
  vi.stubGlobal("requestAnimationFrame", () => 0);
  vi.spyOn(HTMLImageElement.prototype, "decode").mockReturnValue(new Promise(() => {}));
  Object.assign(document, { fonts: { ready: Promise.resolve() } });
  onTestFinished(() => void vi.unstubAllGlobals());
  history.replaceState(null, "", "?job=1");
  document.body.innerHTML = '<main id="print-root"></main>';

  await run();
  expect(document.querySelector("img")).not.toBeNull();
  expect(invoke).toHaveBeenLastCalledWith("print:ready", { jobId: "1" });
});
