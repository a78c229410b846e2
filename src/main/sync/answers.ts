import type { WholeAnswer } from "#main/net/fetch.ts";
import { appError, isAppError, toAppError, type AppError } from "#shared/errors.ts";
import { isRecord, parseJson } from "#shared/utils/unknown-values.ts";

/** Returns the server's own error if this build knows its code, and otherwise an error based on the status. */
export function failureFromResponse({ status, text }: Pick<WholeAnswer, "status" | "text">): AppError {
  const body = parseJson(text);
  if (isAppError(body)) return toAppError(body);
  return status >= 500
    ? appError("NETWORK_UNAVAILABLE", `The sync server answered ${status} with no error body.`)
    : appError("INTERNAL_ERROR", `The sync server refused the request with ${status}.`);
}

/**
 * Parses the body of a complete response. Head office always sends JSON, in which `member` stands if it is given; a login
 * or maintenance page does not.
 */
export function bodyOf(text: string, member?: string): unknown {
  const body = parseJson(text);
  if (body === undefined || (member !== undefined && !(isRecord(body) && member in body))) {
    throw appError(
      "NETWORK_UNAVAILABLE",
      `Something other than the sync server answered, without ${member ?? "JSON"}.`,
    );
  }
  return body;
}
