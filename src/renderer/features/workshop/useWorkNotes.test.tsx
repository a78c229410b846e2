/*
 * Renders `useWorkNotes` in a small probe and follows which garment ids its map holds from the
 * first render on.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { openTestWorkshop, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { useWorkNotes } from "#ui/features/workshop/useWorkNotes.ts";
import { renderScreen } from "#ui/screens/testing.tsx";

test("a garment that an artisan has is left out until its notes are read, and others never", async () => {
  const { database, addGarment } = await openTestWorkshop();
  for (const id of ["new", "dress"]) await addGarment(id, "womens");
  // Only "dress" gets an artisan, so "new" has no notes to wait for.
  await assignDesigner(database, "dress", "ali", WORKSHOP_CONTEXT);
  const read = await Promise.all(["new", "dress"].map((id) => database.order_details.get(id)));
  const garments = read.flatMap((garment) => garment ?? []);
  const known: string[] = [];
  // Records the ids of each render, sorted so that the map's order cannot matter.
  const Probe = ({ of }: { readonly of: readonly OrderDetail[] }) => {
    known.push([...useWorkNotes(of).keys()].sort().join());
    return null;
  };
  onTestFinished(renderScreen(<Probe of={garments} />, { database }).remove);
  await vi.waitFor(() => expect(known.at(-1)).toBe("dress,new"));
  // The first render comes before the stream answers, so "dress" is still missing.
  expect(known[0]).toBe("new");
});
