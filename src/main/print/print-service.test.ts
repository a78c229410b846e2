/*
 * Tests the print service against a fake shell, and the printer settings against a record in a
 * temporary folder. Loading a TestWindow calls runPage, which plays the page's part: by default it
 * takes the job and reports ready at once, so a print runs through unaided. The print mock decides
 * what the printer does, and time moves when a test passes it on the test clock. Results are read
 * from the windows' acts and payloads, the print calls and the pushed messages.
 */
import { EventEmitter } from "node:events";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import type { PrinterRouting, PrintPayload } from "#bridge/contract.ts";
import { samplePapers } from "#bridge/testing/sample-papers.ts";
import { createPrintService, WARM_UP_DELAY } from "#main/print/print-service.ts";
import { READY_TIMEOUT } from "#main/print/print-windows.ts";
import { createPrinterSettings } from "#main/print/printer-settings.ts";
import { PRINT_TIMEOUT } from "#main/print/spooler.ts";
import type { ShellPage, ShellPrinting, ShellWindow } from "#main/shell/shell.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";
import { createTestClock, eventually } from "#main/testing/clock.ts";

const { job, receipt, workTicket, slip, design, pieceTag } = samplePapers("en");
/**
 * With a business line and a paper of its own, this ticket can be routed apart from other tickets
 * and does not share a group with documents that leave the paper open.
 */
const tappe = { ...workTicket, businessLine: "tappe", paper: "a6" } as const;
/**
 * Stands for a printer that never answers, so that only the clock or a shutdown can end the print.
 */
const never = () => new Promise<boolean>(() => {});

/** A fake window. The test acts as its page. */
class TestWindow extends EventEmitter {
  /**
   * What was done to the window, in order. isDestroyed is answered from this list too.
   */
  readonly acts: string[] = [];
  readonly page: ShellPage;
  jobId = "";
  payload: PrintPayload | undefined;

  constructor(id: number, onLoad: (window: TestWindow) => void) {
    super();
    // The job id reaches the page in the URL's "job" parameter. onLoad runs inside load, so the
    // page's signals arrive before load has returned its promise.
    const load = async (url: string) => {
      this.jobId = new URL(url).searchParams.get("job") ?? "";
      onLoad(this);
    };
    // Listeners on the page are attached to the window's own emitter, so a test can emit
    // "load-failed" or "gone" on the window to reach them.
    this.page = { id, load, lockZoom() {}, on: this.on.bind(this) } as unknown as ShellPage;
  }
  show = () => this.acts.push("show");
  showInactive = () => this.acts.push("showInactive");
  focus = () => this.acts.push("focus");
  moveBy = (right: number, down: number) => this.acts.push(`move ${right} ${down}`);
  onClosed = (listener: () => void) => this.on("closed", listener);
  isDestroyed = () => this.acts.includes("destroy");
  /**
   * The act is recorded before the event, so a "closed" listener already finds the window
   * destroyed.
   */
  destroy() {
    this.acts.push("destroy");
    this.emit("closed");
  }
}

interface Setting {
  readonly routing?: PrinterRouting;
  readonly halted?: boolean;
  /** A slow page fetches its job but never reports ready. A silent page does not even fetch it. */
  readonly page?: "ready" | "slow" | "silent";
}

function setUp({ routing = {}, halted = false, page = "ready" }: Setting = {}) {
  const windows: TestWindow[] = [];
  const pushed: unknown[] = [];
  const clock = createTestClock();
  const print = vi.fn<ShellPrinting["print"]>(async () => true);
  const warmUp = vi.fn<(page: ShellPage) => Promise<void>>(async () => {});
  // Refers to the service that is created further down. That works because pages run only once a
  // window loads.
  function runPage(window: TestWindow): void {
    if (page !== "silent") window.payload = service.takePrintJob(window.jobId, window.page);
    if (page === "ready") service.signalPrintReady(window.jobId, window.page);
  }
  function createWindow(): ShellWindow {
    // Ids count up from 1, so a page with id 99 in a test belongs to no window.
    windows.push(new TestWindow(windows.length + 1, runPage));
    return windows.at(-1) as unknown as ShellWindow;
  }
  const service = createPrintService({
    shell: { createWindow, printing: { list: async () => [], print, warmUp } },
    mode: { devServerUrl: null },
    settings: { readPrinterRouting: async () => routing, readPrintingHalted: async () => halted },
    clock,
    push: (channel, payload) => void pushed.push([channel, payload]),
  });
  return { service, windows, clock, print, warmUp, pushed };
}

describe("a silent print", () => {
  test("is grouped by printer and paper, in the order of each group's first document", async () => {
    // The "customer_receipt:tappe" entry must have no effect: only designer tickets are routed by
    // business line, so the design goes to P1 with the receipt. Product tags have no entry and get
    // no named printer.
    const routing = {
      customer_receipt: "P1",
      "customer_receipt:tappe": "never",
      "designer_ticket:tappe": "P2",
      designer_ticket: "L",
    };
    const { service, windows, print } = setUp({ routing });
    // There is no entry for this business line, so the label falls back to the general
    // designer_ticket printer, L.
    const label = { ...workTicket, businessLine: "zehdoozi", paper: "label50" } as const;
    // Same printer as the plain receipt but another paper, which is enough for a separate group.
    const roll = { ...receipt, paper: "roll80" } as const;
    await service.printDocument({ job: job(tappe, receipt, label, tappe, slip, roll, design, pieceTag), copies: 3 });

    expect(windows.map(({ payload }) => payload?.job.documents)).toEqual([
      [tappe, tappe],
      [receipt, slip, design],
      [label],
      [roll],
      [pieceTag],
    ]);
    const silent = { silent: true, copies: 3 };
    // Custom sizes are in microns: 50_000 by 25_000 is a tag of 50 by 25 mm. toStrictEqual also
    // rejects keys that are present but undefined, so printer and pageSize must be left out where
    // there is none.
    expect(print.mock.calls.map(([, options]) => options)).toStrictEqual([
      { ...silent, printer: "P2", pageSize: "A6" },
      { ...silent, printer: "P1" },
      { ...silent, printer: "L", pageSize: { width: 50_000, height: 48_000 } },
      { ...silent, printer: "P1" },
      { ...silent, pageSize: { width: 50_000, height: 25_000 } },
    ]);
    // Being destroyed is the only act, so no silent window was ever shown.
    expect(windows.map(({ acts }) => acts.join())).toEqual(Array(5).fill("destroy"));
  });

  test("tries every group, and fails once with all reasons", async () => {
    const { service, windows, print, clock, pushed } = setUp();
    // Outcomes for the four groups in order: a reason with stray spaces, no answer, success, and
    // an error without text.
    print.mockRejectedValueOnce(new Error(" Out of paper. ")).mockImplementationOnce(never);
    print.mockResolvedValueOnce(true).mockRejectedValueOnce(new Error(""));
    // The slip gets a paper of its own; otherwise it would join the receipt's group and there
    // would be three prints, not four.
    const papers = { ...job(receipt, tappe, pieceTag, { ...slip, paper: "a4" }), reference: "bundle" };
    const printing = service.printDocument({ job: papers });
    // The clock may move only when the second print is under way, since the timeout to be tested
    // is that print's.
    await eventually(() => expect(print).toHaveBeenCalledTimes(2));
    clock.pass(PRINT_TIMEOUT);

    await expect(printing).rejects.toMatchObject({
      code: "INTERNAL_ERROR",
      message:
        "The document could not be printed: Out of paper. The printer did not respond. The document could not be " +
        "printed: the printer system gave no reason (the print window may not have finished loading)",
      params: { unprinted: "0 1 3" },
    });
    expect(windows.map((window) => window.isDestroyed())).toEqual([true, true, true, true]);
    // The third group did print, but a job that is printed in part is not announced.
    expect(pushed).toEqual([]);
    // The one-time outcomes are used up, so the mock's default applies, every group prints and the
    // reference is pushed once.
    await service.printDocument({ job: papers });
    expect(pushed).toEqual([["print:printed", { reference: "bundle" }]]);
  });

  test.each([
    ["No default destination.", { printFault: "no_printer" }],
    ["The printer or class does not exist.", { printFault: "no_printer" }],
    ["Invalid deviceName provided", { printFault: "no_printer" }],
    ["Out of paper.", {}],
  ])("says in a form that screens can translate whether there is a printer: %s", async (reason, params) => {
    const { service, print } = setUp();
    // Both groups fail with the same text. They therefore merge into one reason, whose params are
    // kept in the final error.
    print.mockRejectedValue(new Error(reason));
    await expect(service.printDocument({ job: job(receipt, tappe) })).rejects.toMatchObject({ params });
  });

  test("of a slow page goes ahead after the timeout, and ignores ready signals from other pages", async () => {
    const { service, windows, print, clock } = setUp({ page: "slow" });
    const printing = service.printDocument({ job: job(receipt) });
    // Waits until the service is waiting on the clock, so that the signals below arrive during the
    // wait for the page.
    await clock.untilAwaited(READY_TIMEOUT);
    const stranger = { id: 99 } as ShellPage;
    const { jobId, page } = windows[0]!;
    service.signalPrintReady(jobId, stranger);
    service.signalPrintFailed(jobId, stranger, "no");
    expect(() => service.takePrintJob(jobId, stranger)).toThrow("That print job is not waiting to be rendered.");
    // This is the right page, but its job is a silent one and cannot be printed as a preview.
    await expect(service.printPreviewNow(jobId, page)).rejects.toThrow("That print job is not open for preview.");
    expect(print).not.toHaveBeenCalled();

    // The page has taken its job, so running out of time leads to a print. A page that never took
    // it fails instead, as the "did not start" case below shows.
    clock.pass(READY_TIMEOUT);
    await printing;
    expect(print).toHaveBeenCalledOnce();
  });

  type InjectFault = (stage: ReturnType<typeof setUp>, window: TestWindow) => unknown;
  test.each<[string, InjectFault]>([
    [
      "The document could not be laid out: bad code",
      ({ service }, { jobId, page }) => service.signalPrintFailed(jobId, page, "bad code"),
    ],
    [
      "The print window could not be loaded: ERR_FAILED",
      (_, window) => window.emit("load-failed", { errorDescription: "ERR_FAILED" }),
    ],
    ["The print window stopped working", (_, window) => window.emit("gone", { reason: "crashed", exitCode: 1 })],
    ["The print window did not start.", ({ clock }) => clock.pass(READY_TIMEOUT)],
  ])("prints nothing when %s", async (sentence, injectFault) => {
    // A silent page gives no signal, so the injected fault is what ends the request.
    const stage = setUp({ page: "silent" });
    const printing = stage.service.printDocument({ job: job(receipt) });
    await stage.clock.untilAwaited(READY_TIMEOUT);
    injectFault(stage, stage.windows[0]!);
    await expect(printing).rejects.toThrow(sentence);
    expect(stage.print).not.toHaveBeenCalled();
    expect(stage.windows[0]?.isDestroyed()).toBe(true);
  });

  test("that is running at shutdown ends, and opens no further window", async () => {
    const { service, windows, print } = setUp();
    print.mockImplementation(never);
    const printing = service.printDocument({ job: job(receipt, tappe) });
    // The first group is now stuck at the printer and the second has not begun.
    await eventually(() => expect(print).toHaveBeenCalled());
    service.destroyAllPrintWindows();
    await expect(printing).rejects.toThrow("The till closed before everything was printed.");
    // One window for two groups: the second was given up without opening any.
    expect(windows.map((window) => window.isDestroyed())).toEqual([true]);
  });
});

describe("a preview", () => {
  test("opens a window for each paper, each offset from the last, and prints nothing", async () => {
    // The ticket printer must make no difference here: previews are grouped by paper alone, so
    // four documents on three papers give three windows.
    const { service, windows, print } = setUp({ routing: { designer_ticket: "L" } });
    await service.printDocument({ job: job(receipt, tappe, workTicket, pieceTag), preview: true });
    expect(
      windows.map(({ acts, payload }) => [acts, payload?.paper, payload?.previewIndex, payload?.previewCount]),
    ).toEqual([
      [["show", "focus"], null, 1, 3],
      [["move 36 36", "showInactive"], "a6", 2, 3],
      [["move 72 72", "showInactive"], "tag50x25", 3, 3],
    ]);
    expect(print).not.toHaveBeenCalled();

    // The first window's page asks to close the second window and is ignored; the third window's
    // own page succeeds.
    service.closePrintPreview(windows[1]!.jobId, windows[0]!.page);
    service.closePrintPreview(windows[2]!.jobId, windows[2]!.page);
    expect(windows.map((window) => window.isDestroyed())).toEqual([false, false, true]);
  });

  test("stays open after a cancelled or failed print, and does not time out while the dialog is open", async () => {
    const { service, windows, print, clock, pushed } = setUp({ routing: { designer_ticket: "L" } });
    await service.printDocument({ job: { ...job(tappe), reference: "ticket" }, preview: true, copies: 2 });
    const window = windows[0]!;
    const printNow = () => service.printPreviewNow(window.jobId, window.page);

    // The first attempt is cancelled in the dialog and the second fails. Neither may close the
    // window or announce the job.
    print.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error("Jammed"));
    expect(await printNow()).toBe(false);
    await expect(printNow()).rejects.toThrow("The document could not be printed: Jammed");
    expect([window.isDestroyed(), pushed]).toEqual([false, []]);

    // The dialog stays open for twice the silent timeout and still counts as a success.
    print.mockImplementationOnce(() => new Promise((resolve) => clock.after(2 * PRINT_TIMEOUT, () => resolve(true))));
    const slow = printNow();
    clock.pass(2 * PRINT_TIMEOUT);
    expect(await slow).toBe(true);
    // Neither the two copies of the request nor the routed printer L is passed on; the paper is.
    expect(print).toHaveBeenLastCalledWith(window.page, { silent: false, pageSize: "A6" });
    expect([window.isDestroyed(), pushed]).toEqual([true, [["print:printed", { reference: "ticket" }]]]);
    // The successful print discarded the job, so its id is no longer known.
    await expect(printNow()).rejects.toMatchObject({ code: "VALIDATION_FAILED" });
  });
});

test.each([false, true])("halted printing opens no window (preview: %s)", async (preview) => {
  const { service, windows } = setUp({ halted: true });
  await expect(service.printDocument({ job: job(receipt), preview })).rejects.toMatchObject({
    code: "PRINTING_HALTED",
  });
  expect(windows).toEqual([]);
});

test("warming up lays a page out and prints nothing", async () => {
  const { service, windows, clock, print, warmUp } = setUp();
  service.warmUpSoon();
  clock.pass(WARM_UP_DELAY);
  // The warm-up window is destroyed without having been shown.
  await eventually(() => expect(windows[0]?.acts).toEqual(["destroy"]));
  expect(warmUp).toHaveBeenCalledOnce();
  expect(print).not.toHaveBeenCalled();
});

test("consecutive routing changes are all kept, and null removes one entry", async () => {
  const record = createTerminalRecord({ folder: mkdtempSync(join(tmpdir(), "till-routing-")) });
  await record.writeTerminalConfig({ version: 1, hardwareFingerprint: "0123ABCD", source: "hardware" });
  const settings = createPrinterSettings(record);
  const documentType = "designer_ticket";
  // Both changes start before either has finished. If each wrote back the routing it had read at
  // its start, one would be lost.
  await Promise.all([
    settings.setPrinterRouting({ documentType, deviceName: "X" }),
    settings.setPrinterRouting({ documentType, deviceName: "Y", businessLine: "tappe" }),
  ]);
  expect(await settings.readPrinterRouting()).toEqual({ designer_ticket: "X", "designer_ticket:tappe": "Y" });
  // Only the entry for the business line goes; the general one stays.
  const after = await settings.setPrinterRouting({ documentType, deviceName: null, businessLine: "tappe" });
  expect(after).toEqual({ designer_ticket: "X" });
});
