import { expect, test } from "vitest";
import { z } from "zod";
import { wrapHandler } from "#main/ipc/register.ts";
import type { MessageSender } from "#main/shell/shell.ts";
import { AppError, errorItem } from "#shared/errors.ts";

const from = (frameUrl: string | null) => ({ frameUrl }) as MessageSender;
const page = from("app://-/orders");
const schemas = { "device:pair": z.object({ code: z.string().min(1), lines: z.array(z.number()).optional() }) };

function wrapped(handler: (request: unknown) => unknown, includeStack = false) {
  return wrapHandler("device:pair", handler, { origins: ["app://-"], includeStack }, schemas);
}
const failureOf = async (answer: ReturnType<ReturnType<typeof wrapped>>) => {
  const result = await answer;
  if (result.ok) throw new Error("expected a failure");
  return result.error;
};

test("unknown fields are dropped before a request reaches its handler", async () => {
  expect(await wrapped((request) => request)(page, { code: "a", extra: 1 })).toEqual({
    ok: true,
    value: { code: "a" },
  });
});

test.each([
  ["a frame that is gone", from(null)],
  ["another site", from("https://example.com/app://-")],
  ["another host of the scheme", from("app://library/a")],
])("%s is refused before its request is validated", async (_, sender) => {
  const error = await failureOf(
    wrapped(() => {
      throw new Error("reached");
    })(sender, { code: "a" }),
  );
  expect(error.errors[0]).toMatchObject({
    code: "INTERNAL_ERROR",
    message: "IPC channel 'device:pair' was called from an untrusted frame and was refused.",
  });
});

test.each([
  [{ code: "" }, "code"],
  [{ code: "a", lines: [1, "b"] }, "lines.1"],
  [7, "(request)"],
])("the malformed request %j names its first bad field", async (request, field) => {
  const error = await failureOf(wrapped(() => "reached")(page, request));
  expect(error.errors).toHaveLength(1);
  expect(error.errors[0]).toMatchObject({ code: "VALIDATION_FAILED", params: { field } });
});

test("a channel without a request schema reports that this build is inconsistent", async () => {
  const handler = wrapHandler("sync:pull", () => "reached", { origins: ["app://-"], includeStack: false }, schemas);
  expect((await failureOf(handler(page, {}))).errors[0].message).toContain("has no request schema");
});

test("a handler's error reaches the page with all its items, and with its stack only when enabled", async () => {
  const fail = () => {
    throw new AppError([errorItem("DUPLICATE", "taken", { field: "phone" }), errorItem("TIMEOUT", "late")]);
  };
  const error = await failureOf(wrapped(fail)(page, { code: "a" }));
  expect(error.errors.map((item) => item.code)).toEqual(["DUPLICATE", "TIMEOUT"]);
  expect(error).not.toHaveProperty("stack");
  expect(await failureOf(wrapped(fail, true)(page, { code: "a" }))).toHaveProperty("stack");
});
