import { afterEach, beforeEach, expect, test, vi } from "vitest";

const SECOND = 1000;
const HOUR = 3600 * SECOND;

beforeEach(() => void vi.resetModules());
afterEach(() => void vi.useRealTimers());

/** The times that head office tells an hour apart, and the till's own time an hour after the last. */
test.each([
  ["a computer that starts in 2015 follows head office", "2015-01-01T00:00", ["2026-12-27T09:00"], "2026-12-27T10:00"],
  ["a clock that is ahead stays", "2026-12-27T12:00", ["2026-12-27T09:00"], "2026-12-27T13:00"],
  ["one wrong year is ignored", "2026-12-27T09:00", ["2026-12-27T09:00", "2027-12-27T10:00"], "2026-12-27T11:00"],
  [
    "a wrong first answer is corrected",
    "2026-12-27T09:00",
    ["2099-12-27T09:00", "2026-12-27T10:00"],
    "2026-12-27T11:00",
  ],
  [
    "a wrong year is corrected while the clock is wrong too",
    "2015-01-01T00:00",
    ["2026-12-27T09:00", "1970-01-01T00:00", "2026-12-27T11:00"],
    "2026-12-27T12:00",
  ],
])("%s", async (_, computer, told, expected) => {
  const { currentInstant, setHeadOfficeTime } = await import("#shared/utils/current-time.ts");
  vi.useFakeTimers({ toFake: ["Date", "performance"], now: Date.parse(`${computer}Z`) });
  for (const time of told) {
    setHeadOfficeTime(Date.parse(`${time}Z`));
    vi.advanceTimersByTime(HOUR);
  }
  expect(currentInstant()).toBe(`${expected}:00.000Z`);
});

test("neither a corrected clock nor a slow answer moves the time", async () => {
  const { currentTime, setHeadOfficeTime } = await import("#shared/utils/current-time.ts");
  vi.useFakeTimers({ toFake: ["Date", "performance"], now: Date.parse("2015-01-01T00:00Z") });
  const noon = Date.parse("2026-12-27T12:00Z");
  setHeadOfficeTime(noon);
  vi.advanceTimersByTime(HOUR);
  setHeadOfficeTime(noon + HOUR - 4 * SECOND);
  expect(currentTime()).toBe(noon + HOUR);
  vi.setSystemTime(noon + HOUR);
  expect(currentTime()).toBe(noon + HOUR);
});
