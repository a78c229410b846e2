import { toAppError } from "#shared/errors.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** Returns the sentence for a failed sign-in. */
export function signInRefusal(failure: unknown, t: Strings): string {
  const { code } = toAppError(failure).primary;
  if (code === "STORE_OUT_OF_SCOPE") return t.signInWrongBranch;
  // An empty field gets the same sentence as a wrong password.
  if (code === "NOT_AUTHENTICATED" || code === "VALIDATION_FAILED") return t.signInFailed;
  return errorText(renderError(failure, t));
}
