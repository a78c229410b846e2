import type { TerminalInfo } from "#bridge/contract.ts";
import { tryInvoke } from "#bridge/page/client.ts";
import { type BusinessDate, shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

type Terminal = Pick<TerminalInfo, "promisedDeliveryOffsetDays">;

/** The offset picked since start-up. Until one is picked, the terminal information read at start-up has it. */
const remembered = new WeakMap<Terminal, number | undefined>();

const deliveryOffset = (terminal: Terminal): number | undefined =>
  remembered.has(terminal) ? remembered.get(terminal) : terminal.promisedDeliveryOffsetDays;

/** Remembers the gap in days, or its absence, as the default promise for the next orders. */
export function rememberDeliveryOffset(terminal: Terminal, days: number | undefined): void {
  // Negative only if midnight passed while the picker was open.
  const offset = days === undefined ? undefined : Math.max(0, days);
  remembered.set(terminal, offset);
  void tryInvoke("terminal:set-delivery-offset", { days: offset ?? null });
}

/** The day that an order begun now is promised for. */
export function standingPromise(terminal: Terminal, zone: TradingZone): BusinessDate | undefined {
  const days = deliveryOffset(terminal);
  return days === undefined ? undefined : shiftBusinessDate(todayBusinessDate(zone), days);
}
