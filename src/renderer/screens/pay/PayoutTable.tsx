import { memo } from "react";
import { formatPayoutNumber } from "#shared/business/orders/order-number.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { TableCell, TableHead, TableRow } from "#ui/components/Table.tsx";
import type { PayoutEntry } from "#ui/db/pay/payouts.ts";
import { PayTable, usePages } from "#ui/screens/pay/PayTable.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn, dayText } from "#ui/utils/brand-dates.ts";

interface Columns {
  readonly desk: PayDesk;
  /** `false` on the record of one person. */
  readonly showsName: boolean;
  /** Absent for somebody who may not void. */
  readonly onVoid: ((payout: DesignerPayment) => void) | undefined;
}

export function PayoutTable({ entries, ...columns }: Columns & { readonly entries: readonly PayoutEntry[] }) {
  const t = useStrings();
  const { shown, showMore } = usePages(entries);
  const heads = (
    <>
      <TableHead>{t.payoutsColumnPayout}</TableHead>
      {columns.showsName && <TableHead>{t.payoutsColumnArtisan}</TableHead>}
      <TableHead className="@max-xl:hidden">{t.payoutsColumnDate}</TableHead>
      <TableHead className="@max-3xl:hidden">{t.payoutsColumnMethod}</TableHead>
      <TableHead className="text-right">{t.payoutsColumnAmount}</TableHead>
      {columns.onVoid && <TableHead />}
    </>
  );
  return (
    <PayTable heads={heads} onShowMore={showMore}>
      {shown.map((entry) => (
        <PayoutRow key={entry.id} entry={entry} {...columns} />
      ))}
    </PayTable>
  );
}

export const PayoutNumber = ({ payout }: { readonly payout: DesignerPayment }) => (
  <Latin className="font-mono whitespace-nowrap">{formatPayoutNumber(payout)}</Latin>
);

interface PayoutRowProps extends Columns {
  readonly entry: PayoutEntry;
}

const PayoutRow = memo(function PayoutRow({
  entry,
  desk: { brand, zone, context },
  showsName,
  onVoid,
}: PayoutRowProps) {
  const t = useStrings();
  const { payout, voided, recordedOn } = entry;
  const struck = cn(voided && "line-through");
  const badge = voided && (
    <Badge variant="destructive" className="ms-near">
      {t.payoutsVoided}
    </Badge>
  );
  return (
    <TableRow className={cn(voided && "text-muted-foreground")}>
      <TableCell>
        <span className={struck}>
          <PayoutNumber payout={payout} />
        </span>
        {!showsName && badge}
      </TableCell>
      {showsName && (
        <TableCell>
          <bdi className={struck}>{payout.designerName}</bdi>
          {badge}
        </TableCell>
      )}
      <TableCell className="@max-xl:hidden">
        <Latin>{dayIn(brand, zone, payout.paidAt)}</Latin>
        {recordedOn && (
          <Caption>
            {t.payoutsRecordedOn} <Latin>{dayText(recordedOn, brand)}</Latin>
          </Caption>
        )}
      </TableCell>
      <TableCell className="@max-3xl:hidden">{paymentMethodLabel(payout.method, t)}</TableCell>
      <TableCell className="text-right">
        <MoneyText money={payout.amount} className={struck} />
      </TableCell>
      {onVoid && (
        <TableCell className="text-end">
          {!voided && payout.designerId !== context.actor.userId && (
            <Button
              variant="destructive"
              size="xs"
              aria-label={`${t.payoutVoid} ${formatPayoutNumber(payout)}`}
              onClick={() => onVoid(payout)}
            >
              {t.payoutVoid}
            </Button>
          )}
        </TableCell>
      )}
    </TableRow>
  );
});
