import { act, useEffect } from "react";
import { MemoryRouter } from "react-router";
import { toast } from "sonner";
import { expect, test, vi } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { notPrinted, type PrintFailure } from "#ui/features/printing/print-outcome.ts";
import { useFailureReport } from "#ui/features/printing/useFailureReport.ts";
import { LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

test("a failed print is shown on its screen, and as a toast once that has been left", () => {
  const toasts = vi.spyOn(toast, "error");
  let report = (_failure: PrintFailure) => {};
  function Screen() {
    const { failure, reportFailure } = useFailureReport();
    useEffect(() => {
      report = reportFailure;
    });
    return failure;
  }
  const { container, rerender } = renderComponent(
    <MemoryRouter>
      <LanguageProvider>
        <Screen />
      </LanguageProvider>
    </MemoryRouter>,
  );
  act(() => report(notPrinted("INTERNAL_ERROR", "Out of paper.")));
  expect([container.textContent, toasts.mock.calls]).toEqual(["Out of paper.", []]);

  act(() => report({ ...notPrinted("INTERNAL_ERROR", "No default destination."), fault: "no_printer" }));
  expect(container.textContent).toBe(stringsFor("fa").printNoPrinter);

  rerender(null);
  report(notPrinted("INTERNAL_ERROR", "Jammed."));
  report(notPrinted("INTERNAL_ERROR", "Jammed."));
  expect(toast.getToasts()).toMatchObject([{ description: expect.stringContaining("Jammed."), duration: Infinity }]);
});
