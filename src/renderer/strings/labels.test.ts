import { expect, it } from "vitest";
import { giveActionLabel, moneyRefusalText } from "#ui/strings/labels.ts";
import { garmentStateLabel } from "#ui/strings/statuses.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");

it("labels a cut garment differently from a sewn one", () => {
  const back = (designerRole: "master" | "hand_designer") =>
    garmentStateLabel({ status: "returned_from_designer", designerRole }, t);
  expect([back("master"), back("hand_designer")]).toEqual([t.garmentStatusCut, t.garmentStatusReturnedFromDesigner]);
  const waiting = { status: "pending" } as const;
  const takenBack = { ...waiting, cutAt: "2026-05-01T08:00:00.000Z" };
  expect(garmentStateLabel(takenBack, t)).toBe(t.garmentStatusCut);
  expect(garmentStateLabel(waiting, t)).toBe(t.orderStatusPending);
});

it("says to whom a garment is given", () => {
  expect(giveActionLabel(["master"], true, t)).toBe(t.designFaultFixTitle);
  expect(giveActionLabel(["master"], false, t)).toBe(t.designGiveMasterTitle);
  expect(giveActionLabel(["hand_designer"], false, t)).toBe(t.designGiveTitle);
  expect(giveActionLabel(["hand_designer", "digital_designer"], false, t)).toBe(t.designGiveAnyTitle);
  expect(giveActionLabel([], false, t)).toBe(t.designGiveAnyTitle);
});

it("says how many decimals an amount may have", () => {
  expect(moneyRefusalText("too_many_decimals", 2, t)).toBe("Use at most 2 digits after the point");
});
