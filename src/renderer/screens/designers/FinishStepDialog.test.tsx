import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { SessionInfo } from "#bridge/contract.ts";
import { untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { openTestWorkshop, WORKSHOP_CONTEXT as context } from "#ui/db/testing/workshop.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { completeStep } from "#ui/db/workshop/finish-step.ts";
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

test("a cut that another till has finished meanwhile does not finish the next artisan's work", async () => {
  const { database, addGarment, spellsOf } = await openTestWorkshop();
  await addGarment("suit", "mens");
  await assignDesigner(database, "suit", "cutter", context);
  const { brandId, storeId, user } = context;
  const row = { garment: (await database.order_details.get("suit"))!, order: (await database.orders.get("suit"))! };
  const { remove } = renderScreen(
    <FinishStepDialog
      row={row}
      forTrial={false}
      brand={documentFor("brands", { id: brandId })}
      onClose={() => {}}
      onFinished={() => {}}
    />,
    {
      database,
      session: { user, session: { user: { userId: user.id }, activeStoreId: storeId } as SessionInfo },
      terminal: { brandId },
    },
  );
  onTestFinished(remove);
  await untilShown(WORDS.designFinishStepEarns);

  await completeStep(database, "suit", context);
  await assignDesigner(database, "suit", "ali", context);
  const confirm = [...document.querySelectorAll("button")].find((one) => one.textContent === WORDS.designCuttingDone);
  act(() => confirm?.click());
  await untilShown(WORDS.errorWriteConflict);
  expect((await spellsOf("suit")).map(({ outcome }) => outcome)).toEqual(["completed", "in_progress"]);
});
