import { Link } from "react-router";
import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import { sumMoney } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { ticketHref } from "#ui/features/ticket-lookup/garment-mark.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

interface StandingProps {
  readonly standing: CustomerStanding | undefined;
}

const TIER_LABELS = {
  new: "customerTierNew",
  tier1: "customerTier1",
  tier2: "customerTier2",
  tier3: "customerTier3",
  tier4: "customerTier4",
  tier5: "customerTier5",
} as const;

/** They name amounts, which are never cut short: where they don't fit beside the name, let the row wrap. */
export const CustomerStandingBadges = (props: StandingProps) => (
  <>
    <TierBadge {...props} />
    <MoneyBadges {...props} />
  </>
);

export function TierBadge({ standing }: StandingProps) {
  const t = useStrings();
  return standing && <Badge variant="secondary">{t[TIER_LABELS[standing.tier]]}</Badge>;
}

/** What the customer still has to pay. */
export function DuesBadge({ standing }: StandingProps) {
  const t = useStrings();
  return (
    standing?.owes && <Badge variant="warning">{`${t.customerHasDues} ${formatMoney(standing.balanceDue)}`}</Badge>
  );
}

/** What the customer still has to pay, and what must be given back to them. */
export function MoneyBadges({ standing }: StandingProps) {
  const t = useStrings();
  if (!standing) return null;
  const refund = sumMoney(
    standing.toRefund.map(({ amount }) => amount),
    standing.balanceDue.currencyCode,
  );
  return (
    <>
      <DuesBadge standing={standing} />
      {refund.amount > 0 && <Badge variant="warning">{`${t.orderOverpaid} ${formatMoney(refund)}`}</Badge>}
    </>
  );
}

/** What must be given back to the customer. The order's page is where that is done. */
export function MoneyToRefund({ standing }: StandingProps) {
  const t = useStrings();
  const refusal = useMoneyRefusal("payment.refund");
  if (!standing?.toRefund.length) return null;
  return (
    <div className="text-xs text-warning">
      {standing.toRefund.map(({ order, amount }) => (
        <p key={order.id}>
          {fillNodes(t.customerToRefund, {
            amount: <MoneyText money={amount} />,
            order: (
              <Link to={ticketHref(order.id)} className="underline underline-offset-4">
                <OrderNumber order={order} />
              </Link>
            ),
          })}
        </p>
      ))}
      {refusal && <p>{refusal}</p>}
    </div>
  );
}

/** On a line of its own: beside the phone number, "these figures" are its digits. */
export function CustomerStandingCaption({ standing }: StandingProps) {
  const t = useStrings();
  return <p className="min-h-lh text-2xs text-muted-foreground">{standing && t.customerStandingBranchOnly}</p>;
}
