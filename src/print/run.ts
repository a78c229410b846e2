import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { invoke, log, tryInvoke } from "#bridge/page/client.ts";
import { jobDocksItsFooter } from "#print/footer-dock.ts";
import { layout } from "#print/layout.tsx";

const FRAMES_LIMIT_MS = 100;

/** Fetches the window's job, lays it out, and tells the host that it can be printed, or why it cannot. */
export async function run(): Promise<void> {
  const jobId = new URLSearchParams(location.search).get("job");
  try {
    if (!jobId) throw new Error("The print window was opened without a job id.");
    await layOutJob(jobId);
    await settled();
    await invoke("print:ready", { jobId });
  } catch (error) {
    const message = error instanceof Error ? error.message : "unknown";
    log.error("print", "the print document failed to render", { message });
    // oxlint-disable-next-line no-console -- the host records it even when the bridge is what failed
    console.error("print document failed to render", error);
    if (jobId) await tryInvoke("print:failed", { jobId, message });
  }
}

async function layOutJob(jobId: string): Promise<void> {
  const payload = await invoke("print:payload", { jobId });
  const { job } = payload;
  document.documentElement.lang = job.language;
  document.documentElement.dir = job.direction;
  if (jobDocksItsFooter(job)) document.body.dataset["foot"] = "docked";
  else delete document.body.dataset["foot"];
  const root = document.getElementById("print-root");
  if (!root) throw new Error("The print document has no root element.");
  renderAtOnce(root, layout(jobId, payload));
}

/** React reports a component's error to a callback instead of rethrowing it. */
function renderAtOnce(element: HTMLElement, content: ReactNode): void {
  const failures: unknown[] = [];
  const root = createRoot(element, { onUncaughtError: (error) => void failures.push(error) });
  flushSync(() => root.render(content));
  if (failures.length > 0) throw failures[0];
}

async function settled(): Promise<void> {
  // A font only starts to load once layout has found a letter that needs it.
  document.body.getBoundingClientRect();
  await document.fonts.ready;
  await Promise.all([...document.querySelectorAll("img")].map(loaded));
  // With some graphics drivers a window that was never shown gets no frames, which an image's `decode()` also waits for.
  await Promise.race([nextFrame().then(nextFrame), new Promise((resolve) => setTimeout(resolve, FRAMES_LIMIT_MS))]);
}

async function loaded(image: HTMLImageElement): Promise<void> {
  if (image.complete) return;
  await new Promise((resolve) => {
    image.addEventListener("load", resolve);
    image.addEventListener("error", resolve);
  });
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
