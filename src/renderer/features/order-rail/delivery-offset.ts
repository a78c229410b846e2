import type { TerminalInfo } from "#bridge/contract.ts";
import { tryInvoke } from "#bridge/page/client.ts";
import { type BusinessDate, shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

type Terminal = Pick<TerminalInfo, "promisedDeliveryOffsetDays">;

/** What was picked since the start. The terminal's information is read only once, and holds the offset until then. */
const remembered = new WeakMap<Terminal, number | undefined>();

const deliveryOffset = (terminal: Terminal): number | undefined =>
  remembered.has(terminal) ? remembered.get(terminal) : terminal.promisedDeliveryOffsetDays;

/** The till promises the next orders with the same gap in days, or with none. */
export function rememberDeliveryOffset(terminal: Terminal, days: number | undefined): void {
  // Below 0 only when the day turned while the picker was open.
  const offset = days === undefined ? undefined : Math.max(0, days);
  remembered.set(terminal, offset);
  void tryInvoke("terminal:set-delivery-offset", { days: offset ?? null });
}

/** The day that an order begun now is promised for. */
export function standingPromise(terminal: Terminal, zone: TradingZone): BusinessDate | undefined {
  const days = deliveryOffset(terminal);
  return days === undefined ? undefined : shiftBusinessDate(todayBusinessDate(zone), days);
}
