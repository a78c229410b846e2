/*
 * Shows the toast for a colleague who is clocked out, waits for its clock-in button, then renders
 * the page without a user and expects the offer to go.
 */
import { act } from "react";
import { Toaster } from "sonner";
import { expect, onTestFinished, test, vi } from "vitest";
import { renderComponent, untilShown } from "#ui/components/testing.tsx";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { announceSwitch, useOfferEndsWith } from "#ui/features/staff-switch/announce-switch.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";

function Page({ userId }: { readonly userId?: string }) {
  useOfferEndsWith(userId);
  return <Toaster />;
}

test("nobody can be clocked in by the offer of a switch once they have left the till", async () => {
  const offer = stringsFor("en").clockButtonIn;
  const { rerender } = renderComponent(<Page userId="mina" />);
  onTestFinished(() => rerender(null));
  // A clock that says `clockedIn: false` is what brings the button; without a clock the toast
  // would be a plain one.
  const mina = { id: "mina", name: "Mina", role: "cashier", clock: { clockedIn: false } } as const;
  const database = await openTillDatabase(new MemoryPort());
  const zone = { kind: "offset", minutes: 210 } as const;
  act(() => announceSwitch(database, mina, { brandId: "b", storeId: "s", countryCode: "IR", zone }));
  await untilShown(offer);

  // The user id changes from "mina" to undefined, which runs the effect's cleanup with the old id,
  // and that one matches the offer.
  rerender(<Page />);
  // By itself it would end after ten seconds.
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(offer), { timeout: 5000 });
});
