/*
 * Drives the real hand-over dialog on a page with typed work, to pin when a switch first asks
 * about losing that work. The table test fills an in-memory database with one colleague, replaces
 * `switchStaff` with a mock, then picks the colleague, types a password and submits. Whether the
 * mock has been called before the question is answered tells the two outcomes apart. The last test
 * renders the bare view in its loading state and looks at the focus.
 */
import { Navigate, useLocation } from "react-router";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Capability } from "#shared/constants/capabilities.ts";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import { useAskBeforeLeaving } from "#ui/components/useAskBeforeLeaving.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { StaffSwitchView } from "#ui/features/staff-switch/StaffSwitchView.tsx";
import { SwitchStaffDialog } from "#ui/features/staff-switch/SwitchStaffDialog.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { pressButton, renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

const HASH = "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$aGFzaA";

/** A new customer is being typed in while the till is handed over. */
function HandOver() {
  // The dialog waits until the router has reached the customer page, because its hook judges the
  // pathname of the moment when it is submitted.
  const isThere = useLocation().pathname === ROUTES.customerNew.path;
  const question = useAskBeforeLeaving(isThere);
  return (
    <>
      {isThere ? <SwitchStaffDialog onClose={() => {}} /> : <Navigate to={ROUTES.customerNew.path} />}
      {question}
    </>
  );
}

test.each<readonly [string, readonly Capability[], hasTemporaryPassword: boolean, isAsked: boolean]>([
  ["may open the page and finds it as it is", ["customer.view", "customer.create"], false, false],
  ["may not open the page, so what is typed there would be lost", ["customer.view"], false, true],
  ["has to change a temporary password first, in place of the page", ["customer.view", "customer.create"], true, true],
])("a colleague %s", async (_, capabilities, mustChangePassword, isAsked) => {
  const database = await openTillDatabase(new MemoryPort());
  await database.brands.insert(documentFor("brands", { id: "b" }));
  await database.stores.insert(documentFor("stores", { id: "s", name: "Bazaar", brandId: "b" }));
  const colleague = { id: "omid", name: "Omid", role: "cashier", active: true, deletedAt: "" } as const;
  await database.users.insert(documentFor("users", { ...colleague, brandId: "b", storeIds: ["s"], username: "omid" }));
  // The dialog finds this row by `userId`, and its `mustChangePassword` alone makes the third case
  // ask although the capabilities are those of the first.
  await database.user_credentials.insert(
    documentFor("user_credentials", { id: "c", deletedAt: "", userId: "omid", passwordHash: HASH, mustChangePassword }),
  );
  const switchStaff = vi.fn<SessionValue["switchStaff"]>().mockResolvedValue("ok");
  // The role gets its capabilities from this row, so leaving out "customer.create" is what closes
  // the new customer page to the colleague.
  const roleConfigs = [
    documentFor("role_configs", { id: "r", role: "cashier", capabilities: [...capabilities], deletedAt: "" }),
  ];
  const { remove } = renderScreen(<HandOver />, { database, session: { switchStaff, roleConfigs } });
  onTestFinished(remove);

  await pressButton("Omid");
  typeInto(await vi.waitUntil(() => document.querySelector<HTMLInputElement>("[type=password]")), "1234");
  await pressButton(t.switchSubmit);
  const isQuestionShown = () => document.body.textContent.includes(t.orderDiscardChangesTitle);
  // Either outcome ends the wait. Counting the calls straight after the press could come before
  // both.
  await vi.waitUntil(() => isQuestionShown() || switchStaff.mock.calls.length > 0);
  // While the question is open the switch must not have started; agreeing to it below is what lets
  // it run.
  expect(switchStaff).toHaveBeenCalledTimes(isAsked ? 0 : 1);
  if (isAsked) await pressButton(t.orderDiscardChanges);
  await vi.waitFor(() => expect(switchStaff).toHaveBeenCalledExactlyOnceWith("omid", "1234"));
});

test("a quick Enter before the names are read does not cancel: no button has the focus", async () => {
  const none = { candidates: undefined, readFailure: undefined, signedInId: undefined, picked: undefined };
  const ignore = () => {};
  const actions = { pick: ignore, setPassword: ignore, submit: ignore, close: ignore };
  const { rerender } = renderComponent(
    <StaffSwitchView
      {...none}
      {...actions}
      others={[]}
      isOffline={false}
      password=""
      error={undefined}
      isBusy={false}
    />,
  );
  onTestFinished(() => rerender(null));
  // The focus moves some time after the render, so the test waits for it to leave the body. It
  // must land on the dialog itself, since Enter on a focused button would press it.
  await vi.waitFor(() => expect(document.activeElement).not.toBe(document.body));
  expect(document.activeElement?.role).toBe("dialog");
});
