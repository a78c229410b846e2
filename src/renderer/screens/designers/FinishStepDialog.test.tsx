import { expect, onTestFinished, test, vi } from "vitest";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { FinishStepDialog } from "#ui/screens/designers/FinishStepDialog.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

test("a failed read does not advise taking the garment back from its artisan", async () => {
  const { database } = await openTestTill();
  vi.spyOn(database.designer_assignments, "findOne").mockImplementation(() => {
    throw new Error("The disk is gone.");
  });
  const row = { garment: documentFor("order_details", { id: "g" }), order: documentFor("orders", { id: "o" }) };
  const brand = documentFor("brands", { id: "b" });
  const { remove } = renderScreen(
    <FinishStepDialog row={row} forTrial={false} brand={brand} onClose={() => {}} onFinished={() => {}} />,
    { database },
  );
  onTestFinished(remove);
  await vi.waitFor(() => expect(document.body.textContent).toContain(WORDS.errorUnexpected));
  expect(document.body.textContent).not.toContain(WORDS.designFinishStepGone);
});
