import { expect, it } from "vitest";
import { AppError, appError, errorItem } from "#shared/errors.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");
const refused = (constraint: string) => appError("VALIDATION_FAILED", "…", { constraint });

it.each([
  ["a rule that a person broke", refused("with_designer"), t.errorHeldByDesigner],
  ["a garment that has been handed over meanwhile", refused("delivered"), t.errorGarmentLeftTheShop],
  ["a garment that has come back meanwhile", refused("returned_from_designer"), t.errorGarmentNotPending],
  ["a garment that has become ready meanwhile", refused("ready_for_delivery"), t.errorGarmentNotPending],
  ["a rule without a sentence", refused("too_small"), t.errorValidationFailed],
  ["a rule named like a member of every object", refused("constructor"), t.errorValidationFailed],
  ["a rule beside another code", appError("WRITE_CONFLICT", "…", { constraint: "after_ready" }), t.errorWriteConflict],
  [
    "only the first of several",
    new AppError([errorItem("TIMEOUT", "…"), errorItem("EMPTY_ORDER", "…")]),
    `${t.errorUnexpected} (TIMEOUT)`,
  ],
  ["a full disk, as the host's files report it", new Error("ENOSPC: no space left on device, write"), t.errorDiskFull],
  ["what is no error at all", "oops", `${t.errorUnexpected} (INTERNAL_ERROR)`],
])("gives the sentence for %s", (_, failure, expected) => {
  expect(errorText(renderError(failure, t))).toBe(expected);
});
