import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { PaymentWriteContext } from "#ui/db/payments/write-context.ts";

/** All that a correction of pay needs: who acts, with which rights, at which branch and till, in which currency. */
export type CorrectionContext = PaymentWriteContext;

/** What a screen gives to the writers of pay. */
export interface PayContext extends CorrectionContext {
  readonly zone: TradingZone;
  /** Sets the length of a month of wages. */
  readonly calendarSystem: CalendarSystem;
}
