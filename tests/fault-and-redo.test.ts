/*
 * Follows one faulty garment through the till: its maker gets it back to fix, the fix is taken
 * back, and another designer redoes it at the first maker's cost. The redo is entered while head
 * office is gone and the till then crashes, so the entry has to survive on the till and be sent
 * after the restart. The final checks read the archive, where the assignments and the pay
 * correction must agree with each other.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { CountryCode } from "#shared/constants/countries.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier } from "./cashier.ts";
import { prepareFault } from "./faulty-garment.ts";
import { startTill } from "./running-till.ts";
import { stationsDesk } from "./stations-desk.ts";

const SYNCED = { timeout: 40_000, interval: 100 };

// COUNTRIES=IR,PK,US leaves pictures in all three languages.
test.each((process.env["COUNTRIES"] ?? "IR").split(",") as CountryCode[])(
  "in %s a fault goes back to its maker, is taken back, and is redone by another with a deduction",
  async (country) => {
    const till = await startTill({ country });
    onTestFinished(() => till.stop());
    const { archive } = till.office;
    const { step, other, garmentId, tag } = prepareFault(till);
    // Ids of the assignments that exist before the first step, including the one at fault. Those
    // missing from this set later are the ones this test created.
    const history = new Set(archive.all("designer_assignments").map(({ id }) => id));
    const cashier = await Cashier.pairAndSignIn(till, "store_manager");
    const { t } = cashier;
    if (country === "US") await till.page.evaluate("document.documentElement.classList.add('dark')");
    const { actAt, dialog } = stationsDesk(cashier);
    const shoot = (name: string) =>
      till.page.screenshot({
        path: join(import.meta.dirname, "..", "artefacts", "assign", `${country}-${name}.png`),
        animations: "disabled",
      });

    // The default button is looked up in the dialog open at the time of the call. A button marked
    // aria-disabled does not match, so the press waits until the form can be sent.
    async function confirm(button = dialog().locator("button[type=submit]")) {
      await cashier.use(button.and(till.page.locator(":not([aria-disabled=true])")));
      await dialog().waitFor({ state: "detached" });
    }

    await actAt(t.navGarments, tag, t.designFaultFixTitle);
    // The original maker must already be chosen, so giving the fix back to them takes no extra
    // press.
    await dialog().getByRole("button", { name: step.designerName, pressed: true }).waitFor();
    await cashier.waitForFocus(dialog().getByRole("textbox", { name: t.faultFixQ }));
    await cashier.type("The left seam is open");
    await shoot("fix");
    await confirm();

    await actAt(t.navDesigners, tag, t.designTakeBack);
    await confirm(dialog().getByRole("button", { name: t.designTakeBackConfirm }));

    till.office.setFaults([{ kind: "gone" }]);
    await actAt(t.navGarments, tag, t.designFaultFixTitle);
    await cashier.enter(dialog().getByRole("textbox", { name: t.faultFixQ }), "The left seam is open");
    // Choosing someone other than the maker turns the fix into a redo, which is blocked until a
    // reason is given.
    await cashier.use(dialog().getByRole("button", { name: other.name }));
    await dialog().getByText(t.faultNeedReason).waitFor();
    await shoot("redo-blocked");
    // The arrow keys move through the reasons and Tab leads on to the note, which receives the
    // typed text.
    await cashier.use(dialog().getByRole("radio").first(), "ArrowDown");
    await cashier.press("ArrowDown", "Tab");
    await cashier.type("The seam opened twice");
    await cashier.enter(dialog().getByRole("textbox", { name: t.faultDeductAmount.split("(")[0] ?? "" }), "5");
    await dialog().locator("button[type=submit]:enabled").waitFor();
    await shoot("redo");
    await cashier.press("Enter");
    await dialog().waitFor({ state: "detached" });

    // Head office has not received the redo yet, so the till holds the sole record of it. The
    // fault is lifted before the start so that it can be sent.
    await till.crash();
    till.office.setFaults([]);
    await till.start();
    await cashier.waitForShell();
    await actAt(t.navDesigners, tag, t.shelvesComplete);
    await confirm(dialog().getByRole("button", { name: t.shelvesComplete }));

    const spells = () => archive.all("designer_assignments").filter(({ id }) => !history.has(id));
    // The three checks are retried together until they all hold, since the records may arrive one
    // after another.
    await vi.waitFor(() => {
      expect(archive.get("order_details", garmentId)).toMatchObject({
        status: "ready_for_delivery",
        designerId: other.id,
      });
      // The fix that was taken back comes first and the redo second. The redo refers to the
      // original assignment, not to the cancelled fix.
      expect(spells()).toMatchObject([
        { designerId: step.designerId, faultFix: true, outcome: "cancelled" },
        { redoOfAssignmentId: step.id, redoNote: "The seam opened twice", commissionAmount: expect.anything() },
      ]);
      // There must be exactly one correction. It charges the first maker but points to the redo,
      // the second of the new assignments.
      expect(
        archive.all("designer_pay_corrections").filter(({ orderDetailId }) => orderDetailId === garmentId),
      ).toMatchObject([
        {
          type: "deduction",
          designerId: step.designerId,
          redoAssignmentId: spells()[1]?.id,
          reason: fill(t.faultDecisionReason, { name: other.name, reason: "The seam opened twice" }),
        },
      ]);
    }, SYNCED);
    expect(till.pageErrors).toEqual([]);
  },
);
