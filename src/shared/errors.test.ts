/*
 * Pins down how an `AppError` behaves as a list of problems and how `toAppError` turns anything
 * thrown or received into one. The first group checks what a list answers as a whole: retry,
 * message, code and payload. The second feeds `toAppError` its different inputs: an existing
 * error, a payload, failed zod checks and values of unknown origin.
 */
import { describe, expect, it } from "vitest";
import { z } from "zod";
import { AppError, appError, errorItem, isAppError, toAppError } from "#shared/errors.ts";

/**
 * Leaves what a receiver would parse: plain data without a prototype, and without keys whose value
 * is undefined.
 */
const overTheWire = (value: unknown): unknown => JSON.parse(JSON.stringify(value));

describe("a list of problems", () => {
  const error = new AppError([
    errorItem("NETWORK_UNAVAILABLE", "No answer."),
    errorItem("DUPLICATE", "The day is closed.", { collection: "day_closings" }),
  ]);

  it("is retried only when every problem allows it", () => {
    expect(error.shouldRetry(true)).toBe(false);
    expect(appError("NETWORK_UNAVAILABLE", "").shouldRetry(false)).toBe(true);
    // The argument decides for TIMEOUT, whereas NETWORK_UNAVAILABLE is retried even with `false`.
    expect(appError("TIMEOUT", "").shouldRetry(false)).toBe(false);
    expect(appError("TIMEOUT", "").shouldRetry(true)).toBe(true);
  });

  it("has a summary message, and matches any of its codes", () => {
    expect(error.message).toBe("2 problems: No answer. The day is closed.");
    // `code` is that of the first item; `has` also finds the later ones.
    expect(error.code).toBe("NETWORK_UNAVAILABLE");
    expect(error.has("DUPLICATE")).toBe(true);
  });

  it("is never empty", () => {
    const empty = new AppError([]);
    expect(empty.code).toBe("INTERNAL_ERROR");
    expect(empty.message).toBe("An error was reported with no detail.");
  });

  it("includes its stack only on request", () => {
    expect(overTheWire(error)).toEqual({ isAppError: true, errors: error.errors });
    // The stack names the file that created the error, so renaming this test file breaks the
    // check.
    expect(error.toPayload({ includeStack: true }).stack).toContain("errors.test");
  });
});

describe("toAppError", () => {
  it("keeps an AppError as it is", () => {
    const error = appError("EMPTY_ORDER", "Nothing on the order.");
    // `toBe` demands the same object, so a copy with equal items would fail.
    expect(toAppError(error)).toBe(error);
  });

  it("rebuilds a payload, trusting neither its category nor its parameters", () => {
    const payload = {
      isAppError: true,
      errors: [
        {
          code: "DUPLICATE",
          category: "network",
          retryability: "transient",
          message: "Taken.",
          params: { field: "name", count: 2, nested: { a: 1 }, missing: undefined, nothing: null },
        },
      ],
    };
    const error = toAppError(payload);
    // The expected item is built from the code alone, so the payload's "network" and "transient"
    // must be gone. The nested object is dropped, while null is kept.
    expect(error.errors).toEqual([errorItem("DUPLICATE", "Taken.", { field: "name", count: 2, nothing: null })]);
    expect(toAppError(overTheWire(error)).errors).toEqual(error.errors);
  });

  // Every ordinary object inherits `toString`, so looking the code up with `in` would wrongly find
  // it.
  it.each([
    ["an unknown code", { isAppError: true, errors: [{ code: "FROM_THE_FUTURE", message: "?" }] }],
    ["a code that is a name of every object", { isAppError: true, errors: [{ code: "toString", message: "?" }] }],
    ["no items", { isAppError: true, errors: [] }],
  ])("treats a payload with %s as an unknown error", (_, payload) => {
    expect(isAppError(payload)).toBe(false);
    expect(toAppError(payload).code).toBe("INTERNAL_ERROR");
  });

  it("names the field and constraint of every failed check of an input", () => {
    // The refinement always fails, but zod reaches it only once the fields have passed. The wrong
    // quantity therefore gives one problem, and the empty list gives the other.
    const schema = z.object({ lines: z.array(z.object({ quantity: z.number() })) }).refine(() => false, "Never.");
    const ofField = toAppError(schema.safeParse({ lines: [{ quantity: "2" }] }).error);
    expect(ofField.errors.map(({ code, params }) => ({ code, params }))).toEqual([
      { code: "VALIDATION_FAILED", params: { field: "lines.0.quantity", constraint: "invalid_type" } },
    ]);
    const ofWhole = toAppError(schema.safeParse({ lines: [] }).error);
    // A failure of the whole input has an empty path, hence the empty `field`.
    expect(ofWhole.errors).toEqual([errorItem("VALIDATION_FAILED", "Never.", { field: "", constraint: "custom" })]);
  });

  it("keeps an unknown error as the cause", () => {
    const cause = new TypeError("x is not a function");
    expect(toAppError(cause)).toMatchObject({ code: "INTERNAL_ERROR", message: cause.message, cause });
    expect(toAppError("gone").message).toBe("gone");
    // An object without a prototype has no `toString`, so `String()` throws on it; the conversion
    // must still return an error.
    expect(toAppError(Object.create(null)).code).toBe("INTERNAL_ERROR");
  });
});
