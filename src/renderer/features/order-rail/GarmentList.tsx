/*
 * Shows the garments of an order as cards beside the garment form, with the actions for adding and
 * repeating above them. GarmentList chooses between the actions, an empty state, the cards and a
 * closing note, and passes its own props on to each card. A card combines the typed draft, the
 * composed result and the saved number into a summary, a price and a count of what still needs
 * attention. Which card is selected is the parent's state: a click reports the id, and the card
 * scrolls into sight when the selection comes back.
 */
import CircleAlert from "lucide-react/icons/circle-alert";
import Plus from "lucide-react/icons/plus";
import Printer from "lucide-react/icons/printer";
import Repeat from "lucide-react/icons/repeat";
import { useEffect, useRef } from "react";
import { deriveOrderDetailTotals } from "#shared/business/orders/order-figures.ts";
import type { ComposedGarment } from "#shared/business/pricing/compose-garment.ts";
import { clothPendingOf } from "#shared/business/stock/draft-stock.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { useMeasurementStyle } from "#ui/components/country.ts";
import { Empty, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { ClothRailEntry } from "#ui/features/cloth/cloth-text.tsx";
import { blockingIssuesOf, visibleIssues } from "#ui/features/garment-form/issues.ts";
import { summariseFields } from "#ui/features/garment-form/summarise-fields.ts";
import { GarmentNote, PiecePrice } from "#ui/features/order-actions/order-pieces.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * RAIL_LINES has this id written out inside its class names. Change both together, or the room for
 * the sticky actions is lost when something is scrolled into sight.
 */
export const ADD_GARMENT_ID = "add-garment";

/** The scrolling box of an order's lines. What the list's actions cover is left out when something is scrolled into sight. */
export const RAIL_LINES =
  "flex flex-col gap-near overflow-y-auto py-near ps-field pe-near has-[#add-garment]:scroll-pt-12 [scrollbar-gutter:stable]";

/**
 * Three sides of one garment: what was typed, what was priced from it, and the row that gives its
 * number.
 */
interface ListedGarment {
  /**
   * The orderDetailId is the key for everything kept beside the list: the selection, the attempts
   * to save, the locks, the cloth and the warnings.
   */
  readonly garment: Pick<DraftGarment, "orderDetailId" | "quantity" | "unreadQuantity" | "notes" | "typedCloth">;
  readonly result: ComposedGarment;
  readonly row: Pick<OrderDetail, "detailNumber">;
}

interface GarmentListProps {
  readonly composed: readonly ListedGarment[];
  /**
   * Undefined leaves every card unselected.
   */
  readonly selectedId: string | undefined;
  readonly currencyCode: CurrencyCode;
  /** Disables the actions. The cards can still be opened. */
  readonly disabled: boolean;
  /** Missing values count as issues only after an attempt to save the garment. */
  readonly triedIds: readonly string[];
  /**
   * Gets the id of the clicked card. A locked card is disabled and does not call it.
   */
  readonly onSelect: (orderDetailId: string) => void;
  readonly onAdd: () => void;
  /**
   * Without it there is no button for repeating a garment.
   */
  readonly onRepeat?: (() => void) | undefined;
  /**
   * Without it no card has a print button. A locked card has none in either case.
   */
  readonly onPrintGarment?: ((orderDetailId: string) => void) | undefined;
  /**
   * Stops printing alone, while disabled also stops adding and repeating.
   */
  readonly printDisabled?: boolean | undefined;
  /**
   * A garment in this set can be neither opened nor printed from here, and its card says that it
   * is locked. Without the set, nothing is locked.
   */
  readonly lockedIds?: ReadonlySet<string> | undefined;
  /** Why nothing can be added: a finished sale of goods, or a cancelled order. */
  readonly closedNote?: string | undefined;
  /**
   * Has an entry for garments with cloth to show. An entry marked as stopped counts as something
   * to fix.
   */
  readonly cloth?: ReadonlyMap<string, ClothRailEntry> | undefined;
  /** What should be known about a garment, although it does not stop the order. */
  readonly warnings?: ReadonlyMap<string, string> | undefined;
}

/** One card per garment, beside the garment form. The actions stand above them, where no new card moves or hides them. */
export function GarmentList(props: GarmentListProps) {
  const { composed, disabled, closedNote, onAdd, onRepeat } = props;
  const t = useStrings();
  // Stays at the top while the cards scroll beneath it. Its own background, extended upwards by
  // the pseudo-element, keeps them from showing through.
  const actions = (
    <div className="sticky top-0 z-1 -mb-near flex gap-near bg-background pb-near before:absolute before:inset-x-0 before:bottom-full before:h-near before:bg-background *:flex-1 *:px-near">
      {/* With the focus it brings the room for a card into sight. In a low window, the first card would move it. */}
      <Button
        id={ADD_GARMENT_ID}
        variant="outline"
        size="sm"
        className="scroll-mb-20"
        disabled={disabled}
        onClick={() => onAdd()}
      >
        <Plus />
        {t.orderAddGarment}
      </Button>
      {onRepeat && (
        <Button variant="outline" size="sm" disabled={disabled} onClick={() => onRepeat()}>
          <Repeat />
          {t.orderRepeatGarment}
        </Button>
      )}
    </div>
  );
  // With a note the actions are left out, so nothing can be added. An empty or missing note leaves
  // the list open.
  const closed = closedNote && <p className="m-auto text-center text-muted-foreground">{closedNote}</p>;
  // A closed order without garments shows the note alone, since the empty state would invite the
  // user to add one. With garments, the note follows the cards.
  if (composed.length === 0 && closed) return closed;
  return (
    <>
      {!closed && actions}
      {composed.length === 0 ? (
        <Empty className="my-auto p-0 low:hidden">
          <EmptyHeader className="gap-0 [&>svg]:mb-tight [&>svg]:size-4 [&>svg]:p-3">
            <Plus />
            <EmptyTitle>{t.orderNoGarments}</EmptyTitle>
            <EmptyDescription className="text-xs">{t.orderNoGarmentsHint}</EmptyDescription>
          </EmptyHeader>
        </Empty>
      ) : (
        <ol className="grid gap-near">
          {composed.map(({ garment, result, row }) => (
            <GarmentCard key={garment.orderDetailId} {...props} {...{ garment, result, row }} />
          ))}
        </ol>
      )}
      {closed}
    </>
  );
}

/**
 * Gets the props of the whole list as well as its own garment, and looks up what concerns it by
 * orderDetailId.
 */
function GarmentCard(props: GarmentListProps & ListedGarment) {
  const { garment, result, currencyCode, onSelect, onPrintGarment } = props;
  const t = useStrings();
  const { orderDetailId, quantity } = garment;
  const number = props.row.detailNumber;
  const cloth = props.cloth?.get(orderDetailId);
  const warning = props.warnings?.get(orderDetailId);
  // The applied attributes are groups of fields. The summary needs the fields in one flat list.
  const answers = result.appliedAttributes.flatMap(({ fields }) => fields);
  // An empty summary falls back to the text for a garment without answers, which is why this uses
  // || and not ??. The hook in the arguments is called on every render and must not move behind a
  // condition.
  const summary = summariseFields(answers, useMeasurementStyle(), 3) || t.orderGarmentUnconfigured;
  // The draft is always counted as not cancelled, so the card shows the full price of its
  // quantity.
  const line = { unitAmount: result.unitAmount.amount, quantity, isCancelled: false };
  const lineTotal = deriveOrderDetailTotals(line, currencyCode).computedLineTotal;
  const isSelected = orderDetailId === props.selectedId;
  // Makes missing values count, even while the garment is open in its form.
  const wasTried = props.triedIds.includes(orderDetailId);
  // While somebody types in the open garment, its form shows these, and the card does not blink on every key.
  const countsUnfinished = wasTried || !isSelected;
  // Typed cloth that is still pending counts once the user has left the garment or tried to save
  // it.
  const isClothUnfinished = countsUnfinished && clothPendingOf(garment.typedCloth) !== undefined;
  // Adds the blocking issues, at most one for the cloth and one for a quantity that could not be
  // read. Two issues, stopped cloth and an unread quantity make 2 + 1 + 1 = 4. Cloth that is both
  // stopped and unfinished still adds 1. Stopped cloth counts even in the open garment, whereas
  // unfinished entries there wait for an attempt to save.
  const blocking =
    blockingIssuesOf(visibleIssues(result.issues, wasTried)).length +
    Number(cloth?.stopped === true || isClothUnfinished) +
    Number(countsUnfinished && garment.unreadQuantity !== undefined);
  const isLocked = props.lockedIds?.has(orderDetailId) ?? false;

  // A refused order opens the garment that needs something, which may be out of sight.
  const card = useRef<HTMLLIElement>(null);
  // Runs when the selection changes, not on each key typed in the form. With "nearest", a card
  // that is already in full sight does not move.
  useEffect(() => {
    if (isSelected) card.current?.scrollIntoView({ block: "nearest" });
  }, [isSelected]);

  // The print button stands beside the card's button, because HTML does not allow one button
  // inside another. A selected or blocked card has a start border of 4px instead of 1px, and other
  // cards get 3px more padding, so the text does not shift when the state changes.
  return (
    <li ref={card} className="flex min-w-0 items-center gap-tight">
      <button
        type="button"
        disabled={isLocked}
        aria-current={isSelected}
        className={cn(
          "flex min-w-0 flex-1 gap-near rounded-card border bg-card p-near text-start hover:bg-accent disabled:border-dashed",
          isSelected || blocking > 0 ? "border-s-4" : "ps-[calc(var(--space-near)+3px)]",
          isSelected && "border-primary",
          blocking > 0 && (isSelected ? "border-destructive" : "border-s-destructive"),
        )}
        onClick={() => onSelect(orderDetailId)}
      >
        <Latin
          className={cn(
            "grid size-6 shrink-0 place-items-center rounded-full text-xs font-title",
            isSelected ? "bg-primary text-primary-foreground" : "bg-muted",
          )}
        >
          {number}
        </Latin>
        <span className="grid min-w-0 flex-1 grid-cols-[minmax(0,1fr)_auto] items-baseline gap-x-near gap-y-0.5 text-xs text-muted-foreground">
          <bdi className={cn("name-fit col-span-2 text-sm font-label", !isLocked && "text-foreground")}>{summary}</bdi>
          {garment.notes && (
            <span className="col-span-2">
              <GarmentNote notes={garment.notes} />
            </span>
          )}
          {cloth && (
            <>
              <span className={cn(cloth.stopped && "text-destructive")}>{cloth.label}</span>
              <span className="text-right text-sm">{cloth.amount && <MoneyText money={cloth.amount} />}</span>
            </>
          )}
          {cloth?.discount && <span className="col-span-2">{cloth.discount}</span>}
          {warning && <span className="col-span-2 text-warning">{warning}</span>}
          {/* The note stands beside the price where there is room, so that the card stays as high once all is put right. */}
          <span className="col-span-2 flex flex-wrap items-center justify-end gap-x-near">
            {isLocked && t.orderGarmentLocked}
            {blocking > 0 && (
              <Badge variant="destructive">
                <CircleAlert />
                <Latin>{blocking}</Latin> {t.orderIssuesToFix}
              </Badge>
            )}
            <span className="flex-1" />
            <PiecePrice unitAmount={result.unitAmount} quantity={quantity} />
            <span className={cn("text-sm", !isLocked && "text-foreground")}>
              <MoneyText money={lineTotal} />
            </span>
          </span>
        </span>
      </button>
      {onPrintGarment && !isLocked && (
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={`${t.orderPrintTicket} ${number} ${summary}`}
          disabled={props.disabled || props.printDisabled}
          onClick={() => onPrintGarment(orderDetailId)}
        >
          <Printer />
        </Button>
      )}
    </li>
  );
}
