import ReceiptText from "lucide-react/icons/receipt-text";
import type { ComponentType, ReactNode } from "react";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { ORDER_DETAIL_STATUSES } from "#shared/constants/garment-statuses.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { TicketLookup } from "#ui/db/orders/ticket-lookup.ts";
import { garmentFound, ticketHref, useDetailsReady } from "#ui/features/ticket-lookup/garment-mark.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { garmentStateLabel, garmentStatusTone } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";

type Verdict = Exclude<TicketLookup, { kind: "not_a_ticket" }>;

interface TicketLookupNoticeProps {
  readonly lookup: Verdict;
  /** Whether the list shows orders or garments. */
  readonly level: "order" | "garment";
  readonly icon: ComponentType;
  /** The list's other filters are narrowing it. */
  readonly filtered: boolean;
  readonly onClearOtherFilters?: (() => void) | undefined;
  /** Why the list does not show the ticket's garments. */
  readonly reasons?: readonly string[] | undefined;
  /** Offers a link to the order. */
  readonly openTicket?: { readonly onNavigate?: () => void } | undefined;
  readonly framed?: boolean;
}

/** Shown instead of an empty list when the search term is a ticket, and says where that ticket is. */
export function TicketLookupNotice(props: TicketLookupNoticeProps) {
  const { lookup, level, icon: Icon, filtered, onClearOtherFilters, reasons, openTicket, framed = true } = props;
  const t = useStrings();
  const here = lookup.kind === "here" ? lookup : undefined;
  const named = level === "garment" ? here?.detailNumber : undefined;
  const all = here ? garmentsAsCounted(here.order, here.garments) : [];
  const found = garmentFound(named, all, useDetailsReady());
  const shown = all.filter(({ detailNumber }) => named === undefined || detailNumber === named);
  const [headline, hint] = sentencesFor(lookup, shown, found, t);

  return (
    // Its link comes to where the dialog's last button was, when what had been looked for has just been handed over.
    <Empty className={cn("untouched [animation-delay:1s]", framed && "rounded-card border border-dashed")}>
      <EmptyHeader>
        <Icon />
        <Latin className="font-mono text-lg">{(level === "garment" && here?.garmentLabel) || lookup.label}</Latin>
        <EmptyTitle>{headline}</EmptyTitle>
        {hint && <EmptyDescription>{hint}</EmptyDescription>}
      </EmptyHeader>
      {shown.length > 0 && <WhereItIs garments={shown} />}
      {reasons?.map((reason) => (
        <p key={reason} className="text-xs text-muted-foreground">
          {reason}
        </p>
      ))}
      {here && (filtered || openTicket) && (
        <EmptyContent>
          {filtered && <p className="text-muted-foreground">{t.ticketHiddenByFilters}</p>}
          {filtered && onClearOtherFilters && (
            <Button variant="outline" onClick={() => onClearOtherFilters()}>
              {t.ticketClearOtherFilters}
            </Button>
          )}
          {openTicket && (
            <ButtonLink
              variant="outline"
              to={ticketHref(here.order.id, found === "no_such" ? undefined : named)}
              onClick={() => openTicket.onNavigate?.()}
            >
              <ReceiptText />
              {t.orderOpenTicket}
            </ButtonLink>
          )}
        </EmptyContent>
      )}
    </Empty>
  );
}

type Sentences = readonly [headline: ReactNode, hint?: string];

function sentencesFor(
  lookup: Verdict,
  shown: readonly OrderDetail[],
  found: ReturnType<typeof garmentFound>,
  t: Strings,
): Sentences {
  switch (lookup.kind) {
    case "other_branch": {
      const takenAt = lookup.storeName && (
        <>
          {t.ticketTakenAtBranch} <bdi className="font-bold">{lookup.storeName}</bdi>
        </>
      );
      return [takenAt || t.ticketOtherBranch, t.ticketOtherBranchHint];
    }
    case "this_branch_other_till":
      return [t.ticketOtherTill, t.ticketOtherTillHint];
    case "unsure":
      return [t.ticketUnsure, t.ticketUnsureHint];
    case "no_such_ticket":
      return [t.ticketNoSuch, lookup.ownCode ? t.ticketNoSuchHint : t.ticketUnknownCodeHint];
    case "here":
      break;
  }
  if (found === "arriving") return [t.ticketGarmentArriving];
  if (found === "no_such") return [t.ticketNoSuchGarment, t.ticketNoSuchGarmentHint];
  return shown.length === 0 ? [t.ticketNoGarmentsYet] : [standingOf(shown, t), t.ticketWhereCaption];
}

function standingOf(garments: readonly OrderDetail[], t: Strings): string {
  const allAre = (...statuses: OrderDetail["status"][]) => garments.every(({ status }) => statuses.includes(status));
  if (allAre("delivered")) return t.ticketAllCollected;
  if (allAre("cancelled")) return t.ticketAllCancelled;
  return allAre("delivered", "cancelled") ? t.ticketNothingOutstanding : t.ticketNotInThisList;
}

const STATUS_ORDER = keysOf(ORDER_DETAIL_STATUSES);

function WhereItIs({ garments }: { readonly garments: readonly OrderDetail[] }) {
  const t = useStrings();
  const inOrder = garments.toSorted((a, b) => STATUS_ORDER.indexOf(a.status) - STATUS_ORDER.indexOf(b.status));
  return (
    <EmptyContent>
      {[...groupBy(inOrder, (garment) => garmentStateLabel(garment, t))].map(([label, group]) => (
        <Badge key={label} variant={group[0] && garmentStatusTone(group[0].status)}>
          {label} <Latin>{group.length}</Latin>
        </Badge>
      ))}
    </EmptyContent>
  );
}
