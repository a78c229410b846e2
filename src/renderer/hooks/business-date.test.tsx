import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { useBusinessDateIn } from "#ui/hooks/frame.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const Today = ({ zone }: { readonly zone: TradingZone }) => useBusinessDateIn(zone);

test.each<readonly [string, TradingZone, string]>([
  ["Zahedan", { kind: "offset", minutes: 210 }, "2026-03-21T20:29:58.000Z"],
  ["Chicago, as its clocks change", { kind: "iana", name: "America/Chicago" }, "2026-03-09T04:59:58.000Z"],
])("everything that shows today's date changes together at midnight in %s", async (_place, zone, twoSecondsBefore) => {
  vi.setSystemTime(twoSecondsBefore);
  const { container, rerender } = renderComponent(
    <>
      <Today zone={zone} /> <Today zone={zone} />
    </>,
  );
  const [before] = container.textContent.split(" ");
  expect(container.textContent).toBe(`${before} ${before}`);
  await act(() => vi.advanceTimersByTimeAsync(2000));
  const [after] = container.textContent.split(" ");
  expect(container.textContent).toBe(`${after} ${after}`);
  expect(Date.parse(after ?? "") - Date.parse(before ?? "")).toBe(24 * 60 * 60_000);
  rerender(null);
});
