import { Link } from "react-router";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { orderOfReceipt$ } from "#ui/db/orders/ticket-lookup.ts";
import { ticketHref } from "#ui/features/ticket-lookup/garment-mark.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ReceiptNoteProps {
  /** What the list above was searched for. */
  readonly term: string;
  readonly className?: string;
  readonly onNavigate?: () => void;
}

/** Says whose receipt has the number that was searched for, because the search finds only orders. */
export function ReceiptNote({ term, className, onNavigate }: ReceiptNoteProps) {
  const t = useStrings();
  const brandId = useBrand()?.id;
  const storeId = useSession().session?.activeStoreId;
  const search = brandId && storeId && term.trim() !== "" && { brandId, storeId, term };
  const found = useTolerantStream("the order of a receipt's number", orderOfReceipt$, search);
  if (!search || !found) return null;
  return (
    <p className={cn("text-xs text-muted-foreground", className)}>
      {fillNodes(found.isRefund ? t.ticketIsRefund : t.ticketIsReceipt, {
        receipt: <Latin className="font-mono">{found.receipt}</Latin>,
        order: (
          <Link to={ticketHref(found.order.id)} className="underline underline-offset-4" onClick={onNavigate}>
            <Latin className="font-mono">{formatOrderNumber(found.order)}</Latin>
          </Link>
        ),
      })}
    </p>
  );
}
