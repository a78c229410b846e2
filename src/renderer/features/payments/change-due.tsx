import { toast } from "sonner";
import { MINUTE_MS } from "#shared/constants/durations.ts";
import type { Money } from "#shared/utils/money.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

const TOAST = "change-due";

/**
 * The cashier counts out the change after the payment dialog has closed. The next order or payment takes it off the screen,
 * or else a minute.
 */
export function showChangeDue(change: Money | undefined, customerName: string, t: Strings): void {
  if (!change?.amount) return;
  toast.info(t.paymentChangeDue, {
    id: TOAST,
    duration: MINUTE_MS,
    description: (
      <>
        <MoneyText money={change} className="block text-xl" />
        <bdi>{customerName}</bdi>
      </>
    ),
  });
}

export const hideChangeDue = (): void => void toast.dismiss(TOAST);
