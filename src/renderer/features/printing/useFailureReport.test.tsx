/*
 * Follows one failure through its toast, the header indicator and the list of missing papers,
 * which share module state outside React. The first part reports failures directly; the second
 * sends sample papers through `sendJob`, which notes what came out before the outcome is reported.
 * The steps build on each other, so each block ends with the failure cleared.
 */
import { act } from "react";
import { MemoryRouter } from "react-router";
import { toast } from "sonner";
import { expect, test } from "vitest";
import { samplePapers } from "#bridge/testing/sample-papers.ts";
import { appError } from "#shared/errors.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { notPrinted } from "#ui/features/printing/print-outcome.ts";
import { PrintFailedIndicator } from "#ui/features/printing/PrintFailedIndicator.tsx";
import { sendJob } from "#ui/features/printing/send-job.ts";
import { noteSent, useFailureReport } from "#ui/features/printing/useFailureReport.ts";
import { LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("a failed print is announced once for all orders, and stays in the header until its toast is closed or each missing paper is printed or previewed", async () => {
  let report: ReturnType<typeof useFailureReport> | undefined;
  function Screen() {
    // Hands the hook's function out of the component, so that the test can report a failure from
    // outside a render.
    report = useFailureReport();
    return <PrintFailedIndicator />;
  }
  const { container } = renderComponent(
    <MemoryRouter>
      <LanguageProvider>
        <Screen />
      </LanguageProvider>
    </MemoryRouter>,
  );
  const indicator = () => container.querySelector("button");
  const noPrinter = { ...notPrinted("INTERNAL_ERROR", "No default destination."), fault: "no_printer" } as const;
  act(() => report?.(notPrinted("INTERNAL_ERROR", "Jammed.")));
  const [first] = toast.getToasts();
  act(() => report?.(noPrinter));
  // The second report has replaced the first toast, so no further one is left.
  const [second, ...more] = toast.getToasts();
  expect(second).toMatchObject({ description: expect.stringContaining(stringsFor("fa").printNoPrinter) });
  expect(more).toEqual([]);

  const close = (shown: typeof first) =>
    act(() => {
      // Calls the toast's own handler, as closing it would.
      if (shown && "onDismiss" in shown) shown.onDismiss?.(shown);
    });
  // The replaced toast no longer has the id that is shown, so closing it must leave the failure in
  // the header.
  close(first);
  expect(indicator()).not.toBeNull();
  act(() => indicator()?.click());
  close(toast.getToasts()[0]);
  expect([indicator(), toast.getToasts()]).toEqual([null, []]);

  // A draft's papers have no numbers.
  act(() => report?.(noPrinter));
  // A failure without paper names has nothing to match, so anything sent afterwards clears it.
  act(() => noteSent([]));
  expect([indicator(), toast.getToasts()]).toEqual([null, []]);

  const { job, receipt, slip, workTicket, design } = samplePapers("en");
  // `unprinted` gives the places of the documents that did not come out, counted from 0: "0 1"
  // means that both the receipt and the work ticket are missing.
  const send = (unprinted: string, isPreview: boolean, ...documents: Parameters<typeof job>) =>
    act(async () => {
      const jam = appError("INTERNAL_ERROR", "Jammed.", { unprinted });
      standInForHost({ "print:document": () => (unprinted === "" ? undefined : Promise.reject(jam)) });
      const outcome = await sendJob(job(...documents), isPreview);
      if (!outcome.ok) report?.(outcome);
    });
  await send("0 1", false, receipt, workTicket);
  await send("0", false, slip);
  // The latest missing paper is named first. The work ticket is missing too, but its number begins
  // with the order's and a hyphen, so the order's number stands for both.
  expect(toast.getToasts()).toMatchObject([{ title: expect.stringMatching(/R-\W*000132 · T3-\W*0046\W*$/) }]);
  await send("", false, slip, design);
  await send("", true, receipt);
  // The slip and the receipt are accounted for, but the work ticket is still missing.
  expect(indicator()).not.toBeNull();
  await send("", true, workTicket);
  expect([indicator(), toast.getToasts()]).toEqual([null, []]);

  // The second time another printer prints the work ticket.
  await send("0 1", false, receipt, workTicket);
  // The ticket comes out this time, so it is struck off before the receipt is reported again. Only
  // the receipt is then left for the last send to clear.
  await send("0", false, receipt, workTicket);
  await send("", false, receipt);
  expect(indicator()).toBeNull();
});
