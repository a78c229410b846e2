import { expect, test } from "vitest";
import { isAtOrAfter, trustedNow } from "#shared/utils/instants.ts";

test("instants compare by time, and trusted time never runs behind its floor", () => {
  expect(isAtOrAfter("2026-05-01T10:00:00+03:30", "2026-05-01T06:30:00Z")).toBe(true);
  expect(isAtOrAfter("2026-05-01T10:00:00+03:30", "2026-05-01T06:30:00.001Z")).toBe(false);
  const local = "2026-05-01T10:00:00+03:30";
  expect(trustedNow(local)).toBe("2026-05-01T06:30:00.000Z");
  expect(trustedNow(local, "2026-05-01T06:00:00Z")).toBe("2026-05-01T06:30:00.000Z");
  expect(trustedNow(local, "2026-05-01T07:00:00Z")).toBe("2026-05-01T07:00:00.000Z");
});
