/*
 * Drives a running till and checks what reaches a real print server: which printer, how many
 * pages, what size, and whether the codes can be read. The tests share one server and one till,
 * and with them the routing of receipts, so a test sets the routing it needs or relies on what was
 * left before it. They also count on takePrintouts handing over only what came since the last
 * call, so a test that prints also collects. What has to be measured on screen is opened as a
 * preview and read in its page.
 */
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import { FBR_NUMBER, samplePapers } from "#bridge/testing/sample-papers.ts";
import { ARTEFACTS, saveContactSheet } from "./contact-sheet.ts";
import { paperCases } from "./paper-cases.ts";
import { canPrint, startPrintServer, type PrintServer } from "./print-server.ts";
import type { Printout } from "./printout.ts";
import { startTill, type RunningTill } from "./running-till.ts";

// Where canPrint() says no, the hooks are skipped together with the tests, so neither the server
// nor the till is started.
describe.skipIf(!canPrint())("printing through a real print server", () => {
  const { job, receipt, line, slip, workTicket, productTag, fiscal } = samplePapers("en");
  const shown = new Map<string, string[]>();
  let server: PrintServer;
  let till: RunningTill;

  const print = (job: PrintJob) => till.invoke("print:document", { job });
  // With null the receipts go to "Desk", which is what the cases without a printer expect.
  const routeReceiptsTo = (deviceName: string | null) =>
    till.invoke("print:set-routing", { documentType: "customer_receipt", deviceName });
  // Has to be called before whatever opens the window, since an event that has already passed is
  // not reported.
  const nextWindow = () => till.page.context().waitForEvent("page");

  beforeAll(async () => {
    server = await startPrintServer();
    till = await startTill();
    await till.page.getByRole("textbox").waitFor();
    await till.invoke("print:set-routing", { documentType: "product_tag", deviceName: "Labels" });
  });
  afterAll(async () => {
    // If beforeAll fails halfway, till or server is still undefined; the optional calls let the
    // rest of the teardown run.
    await till?.stop();
    saveContactSheet("papers", shown);
    await server?.stop();
  });

  describe.each(["en", "fa"] as const)("in %s", (language) => {
    // Needed while the tests are collected, because each case becomes a test. The printouts exist
    // only after beforeAll, so a test looks them up in its body.
    const cases = paperCases(language);
    let printouts: Printout[];

    beforeAll(async () => {
      for (const { documents, printer = null } of cases) {
        // The routing is a setting of the till and not part of the job, so it has to be in place
        // before the print. Waiting for each job keeps the printouts in the order of the cases,
        // and the tests find theirs by that place.
        await routeReceiptsTo(printer);
        await print(samplePapers(language).job(...documents));
      }
      printouts = await server.takePrintouts();
    });

    test("every job is one print on its printer", () => {
      // Comparing whole lists checks the count and the order too: a job split into two prints
      // would make the list one longer.
      expect(printouts.map(({ printer }) => printer)).toEqual(cases.map(({ printer = "Desk" }) => printer));
    });

    for (const [place, { name, size, codesByPage }] of cases.entries()) {
      // Concurrent tests take expect from their own context, so that a result is credited to the
      // right test.
      test.concurrent(`${name}: pages, size and codes`, async ({ expect }) => {
        const printout = printouts[place]!;
        shown.set(`${language} ${name}`, await printout.pictures());
        expect(await printout.codes()).toEqual(codesByPage);
        // Only widths of 50 and 80 mm are scanned a second time as pure dots; "105x148" does not
        // match.
        if (/^(50|80)x/.test(size)) expect(await printout.codesInDots()).toEqual(codesByPage);
        // Each size is listed once, so a single entry means that all pages have it.
        expect(await printout.paperSizes()).toEqual([size]);
      });
    }
  });

  test("the shop's foot is at the bottom of every sheet, but on the roll it follows the slip", async () => {
    const lines = Array.from({ length: 8 }, (_, place) => line(place + 1));
    await routeReceiptsTo(null);
    await print(job({ ...receipt, lines, paper: "a6" }, { ...workTicket, paper: "a6" }));
    await routeReceiptsTo("Roll");
    await print(job({ ...slip, paper: "roll80" }));

    // Both jobs are collected together, in the order they were sent: first the A6 sheets, then the
    // roll.
    const printouts = await server.takePrintouts();
    const [sheets, roll] = await Promise.all(printouts.map((one) => one.placesOf("gulberg.tailors")));
    // The dock of an A6 page reaches from 126 to 142 mm.
    expect(sheets?.map((page) => page.map((place) => place > 126 && place <= 142))).toEqual([[true], [true], [true]]);
    // Flattened over its pages, the roll must hold the word exactly once, less than 150 mm from
    // the top.
    expect(roll?.flat().map((place) => place < 150)).toEqual([true]);
  });

  test("every page of a long work ticket names its garment", async () => {
    const rows = Array.from({ length: 5 }, () => workTicket.rows).flat();
    await print(job({ ...workTicket, rows, paper: "a6" }));
    // One line more each time, so that every part of the ticket comes to be alone on the last label.
    const notes = Array.from({ length: 14 }, (_, lines) => "Loose cuffs\n".repeat(lines + 1).trim());
    await print(job(...notes.map((text) => ({ ...workTicket, notes: text, paper: "label50" }) as const)));
    const [sheets, labels] = await Promise.all(
      (await server.takePrintouts()).map((printout) => printout.placesOf("T3-0046-2")),
    );
    // The numbers count the hits on each page: the ticket fills three pages, and the first names
    // the garment twice.
    expect(sheets?.map(({ length }) => length)).toEqual([2, 1, 1]);
    expect(labels?.filter(({ length }) => length === 0)).toEqual([]);
  });

  test("a tag never cuts off an amount", async () => {
    const prices = ["$9.99", "AED 1,500.00", "12,500,000 تومان", "Rs 125,000,000.00 / yard"];
    // Each price makes two neighbouring tags, first the full sample and then one with little
    // besides the barcode and the price. The tags at 2 and 3 therefore both belong to prices[1],
    // which is what the shift by one bit below relies on.
    const tags = prices.flatMap((now) => [
      { ...productTag, price: { now, was: now } },
      {
        kind: productTag.kind,
        paper: productTag.paper,
        count: 1,
        barcode: productTag.barcode,
        price: { now, was: now },
      },
    ]);
    const opening = nextWindow();
    await till.invoke("print:document", { job: job(...tags), preview: true });
    const preview = await opening;
    await preview.locator(".tag-price").last().waitFor();
    // A line is cut when its content is wider than its box. The fonts are awaited first, because
    // the widths depend on them.
    const lines = await preview.evaluate<{ isCut: boolean; text: string }[]>(
      `document.fonts.ready.then(() => Array.from(document.querySelectorAll(".tag-price"), (line) => ({
        isCut: line.scrollWidth > line.clientWidth, text: line.textContent })))`,
    );
    await preview.close();
    expect(lines.filter(({ isCut }) => isCut)).toEqual([]);
    // The earlier price is left out only where there is no room for it.
    const hasEarlier = lines.map(({ text }, at) => text === prices[at >> 1]!.repeat(2));
    // Read in pairs, full tag then bare tag: "$9.99" shows its earlier price on both, the next two
    // amounts only on the full tag, and the longest on neither.
    expect(hasEarlier).toEqual([true, true, true, false, true, false, false, false]);
  });

  test("a missing printer fails its own papers with a message, and the others are printed", async () => {
    expect(await till.invoke("print:printers")).toContainEqual({ name: "Roll", displayName: "Roll" });
    await routeReceiptsTo("Unplugged");
    // The job is rejected as a whole although one of its papers does come out: the tag has its own
    // route to "Labels".
    await expect(print(job(receipt, productTag))).rejects.toMatchObject({
      code: "INTERNAL_ERROR",
      message: "The document could not be printed: The printer or class does not exist.",
    });
    expect((await server.takePrintouts()).map(({ printer }) => printer)).toEqual(["Labels"]);
    await routeReceiptsTo(null);
  });

  // The first barcode breaks the EAN-13 rule: 6 + 3×2 + 6 + 3×1 = 21 asks for a 9 at the end, and
  // it has a 0.
  test.each([
    [{ ...productTag, barcode: { value: "6260000000010" } }, /could not be laid out: .*check digit/],
    [
      { ...workTicket, businessLine: "retail" },
      /could not be laid out: Goods sold over the counter have no artisan ticket/,
    ],
  ] as const)("a paper that cannot be laid out is not printed blank (%#)", async (document, sentence) => {
    await expect(print(job(document))).rejects.toThrow(sentence);
    expect(await server.takePrintouts()).toEqual([]);
  });

  test("a print window that crashes is reported, nothing is printed, and the next paper prints", async () => {
    // Without its fonts the page does not report ready, so the window is certain to be there when it is crashed.
    const noFonts = 'Object.defineProperty(document.fonts, "ready", { value: new Promise(() => {}) })';
    // An init script reaches only pages that load after it, so it is added before the print window
    // opens.
    const stall = await till.page.context().addInitScript(noFonts);
    const opening = nextWindow();
    // Not awaited here, because the print cannot finish while the page is stalled.
    const printing = print(job(receipt));
    const window = await opening;
    await window.locator(".sheet").waitFor();
    // Taken away before the next paper, whose window would otherwise wait for its fonts forever.
    await stall.dispose();
    const protocol = await till.page.context().newCDPSession(window);
    // A crashed page may never answer the command, so it is not awaited and its failure is
    // swallowed. The proof of the crash is the rejected print.
    protocol.send("Page.crash").catch(() => {});
    await expect(printing).rejects.toThrow("The print window stopped working before the document was printed.");
    expect(await server.takePrintouts()).toEqual([]);

    await print(job({ ...receipt, paper: "a6", fiscal }));
    const [printout] = await server.takePrintouts();
    expect((await printout?.codes())?.flat()).toContain(`QR-Code:${FBR_NUMBER}`);
  });

  test("a preview draws the chosen paper, shows why printing failed, and closes", async () => {
    const opening = nextWindow();
    await till.invoke("print:document", {
      job: job({ ...receipt, paper: "a6" }, { ...workTicket, paper: "a6" }),
      preview: true,
    });
    const preview = await opening;
    // The box is in CSS pixels, 96 to the inch: 397 px × 25.4 / 96 is 105.04, so 105 mm. A sheet
    // that is not there yet counts as 0, and the poll goes on.
    const widthInMm = async () =>
      Math.round((((await preview.locator(".sheet").first().boundingBox())?.width ?? 0) * 25.4) / 96);
    await expect.poll(widthInMm).toBe(105);
    await preview.screenshot({ path: join(ARTEFACTS, "print-preview.png") });
    await preview.getByLabel("Paper").selectOption("roll80");
    await expect.poll(widthInMm).toBe(80);
    const inks = "new Set(Array.from(document.querySelectorAll('.sheet *'), (one) => getComputedStyle(one).color))";
    expect(await preview.evaluate(`[...${inks}]`), "a thermal head has no grey").toEqual(["rgb(0, 0, 0)"]);

    // Set before Print is pressed, so that the answer is ready when the dialog asks.
    till.answerDialogs("Unplugged");
    await preview.getByRole("button", { name: "Print" }).click();
    await preview.getByText("Printing failed. The printer is not installed on this computer.").waitFor();
    // The window may be gone before the click is acknowledged, so an error here is ignored and the
    // closing itself is checked next.
    await preview
      .getByRole("button", { name: "Close" })
      .dispatchEvent("click")
      .catch(() => {});
    await vi.waitUntil(() => preview.isClosed(), { timeout: 20_000 });
    expect(await server.takePrintouts()).toEqual([]);
  });

  test("on a Persian paper an amount is read before its currency", async () => {
    const persian = samplePapers("fa");
    const opening = nextWindow();
    await till.invoke("print:document", { job: persian.job(persian.receipt), preview: true });
    const preview = await opening;
    // Until the paper is laid out, everything is at 0.
    await preview.locator(".amount", { hasText: "تومان" }).first().waitFor();
    // Measures single characters, by laying a range around the first and the last one of the
    // amount's text node.
    const leftOfFirstAndLast = await preview.evaluate<[number, number]>(`{
      const amounts = [...document.querySelectorAll(".amount")].map(({ firstChild }) => firstChild);
      const text = amounts.find(({ data }) => data.includes("تومان"));
      [0, text.length - 1].map((at) => {
        const letter = new Range();
        letter.setStart(text, at);
        letter.setEnd(text, at + 1);
        return letter.getBoundingClientRect().left;
      });
    }`);
    await preview.close();
    const [firstDigit, lastLetter] = leftOfFirstAndLast;
    // Persian runs from right to left, so what is read first stands further right and has the
    // larger left edge.
    expect(firstDigit).toBeGreaterThan(lastLetter);
  });

  test("halted printing refuses, also after a restart, until it is switched on again", async () => {
    await till.invoke("print:set-halted", { halted: true });
    // A full quit and start shows that the switch is stored and not just held in memory.
    await till.quit();
    await till.start();
    await till.page.getByRole("textbox").waitFor();
    await expect(print(job(productTag))).rejects.toMatchObject({
      code: "PRINTING_HALTED",
      message: "Printing is switched off on this terminal.",
    });
    expect(await server.takePrintouts()).toEqual([]);

    await till.invoke("print:set-halted", { halted: false });
    await print(job(productTag));
    expect((await server.takePrintouts()).map(({ printer }) => printer)).toEqual(["Labels"]);
  });
});
