import { act, useState } from "react";
import { expect, test, vi } from "vitest";
import { DialogContent, DialogTitle } from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { useScanBox } from "#ui/hooks/useScanBox.ts";
import { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";

function Station({ isFinding = false }) {
  const { boxProps, readyForNextScan } = useScanBox(useSettledTerm());
  const [isGiving, setGiving] = useState(true);
  function give() {
    setGiving(false);
    readyForNextScan();
  }
  return (
    <>
      <FilterSearch {...boxProps} placeholder="Tag" />
      {(isGiving || isFinding) && (
        <Dialog key={String(isGiving)} open>
          <DialogContent>
            <DialogTitle>{isGiving ? "Give" : "Find an order"}</DialogTitle>
            <button type="button" autoFocus onClick={give}>
              {isGiving ? "Give" : "Find"}
            </button>
          </DialogContent>
        </Dialog>
      )}
    </>
  );
}

test("a finder that opens as soon as a garment has been given keeps the focus", async () => {
  const { container, rerender } = renderComponent(<Station />);
  const box = container.querySelector("input") as HTMLInputElement;
  typeInto(box, "T1-0001");
  const focused = () => document.activeElement?.textContent;
  await vi.waitFor(() => expect(focused()).toBe("Give"));
  act(() => (document.activeElement as HTMLElement).click());
  expect(document.activeElement).toBe(box);
  rerender(<Station isFinding />);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(focused()).toBe("Find");
  rerender(null);
});
