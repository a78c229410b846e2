import PackageOpen from "lucide-react/icons/package-open";
import Pencil from "lucide-react/icons/pencil";
import X from "lucide-react/icons/x";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import type { StockIssue } from "#shared/business/stock/goods-verdicts.ts";
import { type StockLine, lineNeedsApproval, lineStopsOrder } from "#shared/business/stock/stock-line.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { smallestQuantityStep } from "#shared/utils/quantities.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Empty, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import {
  goodsIssueText,
  goodsLineAnchorId,
  goodsLineName,
  NOTE_TONES,
  stateNote,
} from "#ui/features/goods/line-texts.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { fill } from "#ui/strings/fill.ts";
import { unitText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface LineOptions {
  readonly currencyCode: CurrencyCode;
  readonly disabled: boolean;
  /** By line id, what the last attempt to take the order refused. */
  readonly refusals?: ReadonlyMap<string, readonly StockIssue[]> | undefined;
  /** By line id, what stands in the quantity's box and cannot be read. */
  readonly unread: ReadonlyMap<string, string | undefined>;
  /** The line must have the quantity by the next render. */
  readonly onQuantity: (line: StockLine, quantity: number, unread: string | undefined) => void;
  readonly onRemove: (line: StockLine) => void;
  readonly onApprove?: (line: StockLine) => void;
  readonly canApproveSelf?: boolean;
  readonly onEditLength?: (line: StockLine) => void;
}

type LineProps = LineOptions & { readonly line: StockLine };

export function GoodsTicketLines({ lines, ...options }: LineOptions & { readonly lines: readonly StockLine[] }) {
  if (lines.length === 0) return null;
  return (
    <ul className="grid gap-near">
      {lines.map((line) => (
        <GoodsLine key={line.orderDetailId} line={line} {...options} />
      ))}
    </ul>
  );
}

function GoodsLine(props: LineProps) {
  const { line, disabled, refusals, onRemove, onApprove, canApproveSelf } = props;
  const t = useStrings();
  const name = goodsLineName(line);
  const note = stateNote(line, t);
  const refused = refusals?.get(line.orderDetailId) ?? [];
  const issues = [
    ...(line.state === "unavailable" ? line.issues : []),
    ...refused.filter(({ code }) => !line.issues.some((own) => own.code === code)),
  ];
  return (
    <li
      id={goodsLineAnchorId(line.orderDetailId)}
      tabIndex={-1}
      data-state={line.state}
      className={cn(
        "grid scroll-my-field gap-tight rounded-card border bg-card px-field py-near",
        line.state === "warn" && "border-s-4 border-s-warning",
        lineStopsOrder(line) && "border-s-4 border-destructive",
      )}
    >
      <div className="flex items-start gap-near">
        <div className="min-w-0 flex-1">
          <p className="font-label wrap-anywhere">
            <bdi>{line.title || name}</bdi>
          </p>
          <p className="text-xs text-muted-foreground">
            <bdi>{line.variantLabel}</bdi>
            {line.variantLabel && line.sku && " · "}
            <Latin>{line.sku}</Latin>
          </p>
        </div>
        <Button
          variant="ghost"
          size="icon-sm"
          className="-me-near"
          aria-label={fill(t.goodsRemoveLine, { name })}
          disabled={disabled}
          onClick={() => onRemove(line)}
        >
          <X />
        </Button>
      </div>
      <div className="flex items-center justify-between gap-near">
        <LineQuantity {...props} />
        <LineAmounts {...props} />
      </div>
      {note && <p className={cn("text-xs", NOTE_TONES[note.tone])}>{note.text}</p>}
      {issues.map((issue) => (
        <p key={issue.code} className="text-xs text-destructive">
          {goodsIssueText(issue, line, t)}
        </p>
      ))}
      {onApprove && lineNeedsApproval(line) && (
        <Button variant="outline" size="sm" className="my-tight" disabled={disabled} onClick={() => onApprove(line)}>
          {canApproveSelf ? t.goodsApproveSelf : t.goodsNeedsManager}
        </Button>
      )}
    </li>
  );
}

function LineQuantity({ line, disabled, unread, onQuantity, onEditLength }: LineProps) {
  const t = useStrings();
  const name = goodsLineName(line);
  if (line.unit !== "pcs" && onEditLength) {
    return (
      <Button variant="outline" disabled={disabled} onClick={() => onEditLength(line)}>
        <span className="sr-only">{fill(t.goodsLengthEditOf, { name })}</span>
        <QuantityText quantity={line.quantity} unit={line.unit} />
        <Pencil />
      </Button>
    );
  }
  return (
    <div className="flex items-center gap-near">
      <NumberStepper
        label={fill(t.goodsQtyOf, { name })}
        value={line.quantity}
        unread={unread.get(line.orderDetailId)}
        min={smallestQuantityStep(line.precision)}
        max={MAX_STOCK_QUANTITY}
        precision={line.precision}
        disabled={disabled}
        onChange={(quantity, text) => onQuantity(line, quantity, text)}
      />
      {unitText(line.unit, t)}
    </div>
  );
}

function LineAmounts({ line, currencyCode }: LineProps) {
  const t = useStrings();
  const { amount, unit, quantity, unitPrice, compareAtPrice } = line;
  return (
    <div className="text-end text-xs text-muted-foreground">
      <MoneyText className="text-base text-foreground" money={{ amount, currencyCode }} />
      {unitPrice && compareAtPrice && compareAtPrice.amount > unitPrice.amount && (
        <p>
          {t.goodsWas} <MoneyText className="line-through" money={goodsLineAmount(compareAtPrice, quantity)} />
        </p>
      )}
      {unitPrice && (unit !== "pcs" || quantity > 1) && (
        <p>
          <MoneyText money={unitPrice} /> {unit === "pcs" ? t.goodsEach : `/ ${unitText(unit, t)}`}
        </p>
      )}
    </div>
  );
}

export function GoodsTicketEmpty() {
  const t = useStrings();
  return (
    <Empty className="my-auto p-near low:hidden">
      <EmptyHeader>
        <PackageOpen />
        <EmptyTitle>{t.goodsEmpty}</EmptyTitle>
        <EmptyDescription className="text-xs">{t.goodsEmptyHint}</EmptyDescription>
      </EmptyHeader>
    </Empty>
  );
}
