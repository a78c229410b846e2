import { MemoryRouter } from "react-router";
import { toast } from "sonner";
import { expect, test } from "vitest";
import { renderComponent } from "#ui/components/testing.tsx";
import { notPrinted } from "#ui/features/printing/print-outcome.ts";
import { useFailureReport } from "#ui/features/printing/useFailureReport.ts";
import { LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

test("a failed print stays announced after its screen was left, once for all orders, until something else is printed", () => {
  let report: ReturnType<typeof useFailureReport> | undefined;
  function Screen() {
    report = useFailureReport();
    return null;
  }
  const { rerender } = renderComponent(
    <MemoryRouter>
      <LanguageProvider>
        <Screen />
      </LanguageProvider>
    </MemoryRouter>,
  );
  rerender(null);
  report?.reportFailure(notPrinted("INTERNAL_ERROR", "Jammed."));
  report?.reportFailure({ ...notPrinted("INTERNAL_ERROR", "No default destination."), fault: "no_printer" });
  expect(toast.getToasts()).toMatchObject([
    { description: expect.stringContaining(stringsFor("fa").printNoPrinter), duration: Infinity },
  ]);
  report?.clearFailure();
  expect(toast.getToasts()).toEqual([]);
});
