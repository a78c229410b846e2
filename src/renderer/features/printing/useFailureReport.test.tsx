import { act } from "react";
import { MemoryRouter } from "react-router";
import { toast } from "sonner";
import { expect, test } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { notPrinted } from "#ui/features/printing/print-outcome.ts";
import { PrintFailedIndicator } from "#ui/features/printing/PrintFailedIndicator.tsx";
import { useFailureReport } from "#ui/features/printing/useFailureReport.ts";
import { LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

test("a failed print is announced once for all orders, and stays in the header until its toast is closed or something is printed", () => {
  let report: ReturnType<typeof useFailureReport> | undefined;
  function Screen() {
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
  act(() => report?.reportFailure(notPrinted("INTERNAL_ERROR", "Jammed.")));
  const [first] = toast.getToasts();
  act(() => report?.reportFailure(noPrinter));
  const [second, ...more] = toast.getToasts();
  expect(second).toMatchObject({ description: expect.stringContaining(stringsFor("fa").printNoPrinter) });
  expect(more).toEqual([]);

  const close = (shown: typeof first) =>
    act(() => {
      if (shown && "onDismiss" in shown) shown.onDismiss?.(shown);
    });
  close(first);
  expect(indicator()).not.toBeNull();
  act(() => indicator()?.click());
  close(toast.getToasts()[0]);
  expect([indicator(), toast.getToasts()]).toEqual([null, []]);

  act(() => report?.reportFailure(noPrinter));
  act(() => report?.clearFailure());
  expect([indicator(), toast.getToasts()]).toEqual([null, []]);
});
