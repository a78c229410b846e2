import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { ConfirmBand } from "#ui/components/ConfirmBand.tsx";
import { Dialog, DialogContent } from "#ui/components/Dialog.tsx";
import { renderComponent } from "#ui/components/testing.tsx";

test.each([
  ["on the band", "[data-slot=alert] button", false, 1],
  ["in a field of the dialog", "input[name=note]", false, 1],
  ["while the action runs", "input[name=note]", true, 0],
])("Escape %s never closes the dialog, until the band is gone", async (_, selector, isBusy, cancels) => {
  const heard = vi.fn<(what: string) => void>();
  const dialog = (isAsking: boolean) => (
    <Dialog open onOpenChange={() => heard("close")}>
      <DialogContent>
        <input name="note" />
        {isAsking && (
          <ConfirmBand
            question="Discard?"
            action="Discard"
            disabled={isBusy}
            onCancel={() => heard("cancel")}
            onConfirm={() => heard("confirm")}
          />
        )}
      </DialogContent>
    </Dialog>
  );
  const escapeIn = (target: string) =>
    act(async () =>
      document.querySelector(target)?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })),
    );
  const { rerender } = renderComponent(dialog(true));
  onTestFinished(() => rerender(null));

  await escapeIn(selector);
  expect(heard.mock.calls.flat()).toEqual(Array.from({ length: cancels }, () => "cancel"));

  rerender(dialog(false));
  await escapeIn("input[name=note]");
  expect(heard).toHaveBeenLastCalledWith("close");
});
