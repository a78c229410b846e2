import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { formatMinorUnits } from "#shared/utils/money-text.ts";
import type { Money } from "#shared/utils/money.ts";
import type { Actor } from "#ui/db/audit.ts";
import { nowAsDateString } from "#ui/db/ids.ts";

export const amountText = ({ amount, currencyCode }: Money): string =>
  formatMinorUnits(amount, SUPPORTED_CURRENCIES[currencyCode]);

export const cancelledBy = ({ userId, name }: Actor, cancellationReason: string) => ({
  cancelledAt: nowAsDateString(),
  cancelledById: userId,
  cancelledByName: name,
  cancellationReason,
});
