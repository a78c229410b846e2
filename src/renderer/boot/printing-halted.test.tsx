import { act } from "react";
import { expect, test } from "vitest";
import { appError } from "#shared/errors.ts";
import { seedPrintingHalted, setPrintingHalted, usePrintingHalted } from "#ui/boot/printing-halted.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

const Flag = () => (usePrintingHalted() ? "halted" : "printing");

test("the flag follows what the host has stored, and stays when the host could not store it", async () => {
  standInForHost({
    "print:set-halted": ({ halted }) => {
      if (halted) throw appError("STORAGE_UNAVAILABLE", "The disk is full.");
      return halted;
    },
  });
  seedPrintingHalted(true);
  renderComponent(<Flag />);
  expect(document.body.textContent).toBe("halted");
  expect(await act(() => setPrintingHalted(false))).toBe(true);
  expect(await act(() => setPrintingHalted(true))).toBe(false);
  expect(document.body.textContent).toBe("printing");
});
