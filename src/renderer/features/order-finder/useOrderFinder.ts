import { useState } from "react";
import { bareOrderNumber } from "#shared/business/orders/order-rules.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { NO_FILTERS } from "#ui/db/orders/order-candidates.ts";
import type { OrderList, OrderListRow } from "#ui/db/orders/order-list.ts";
import { termNamesGarment } from "#ui/features/ticket-lookup/garment-mark.ts";
import { useOrderList } from "#ui/hooks/orders.ts";
import { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";

export type FinderMode =
  | { readonly kind: "open" }
  | {
      readonly kind: "copy";
      readonly businessLine: BusinessLine;
      readonly onPick: (garments: readonly OrderDetail[]) => void;
    };

/** An order, or in copy mode one of its garments. */
export interface FinderChoice {
  readonly id: string;
  readonly row: OrderListRow;
  readonly garment?: OrderDetail;
}

export type FinderModel = ReturnType<typeof useOrderFinder>;

export function useOrderFinder(mode: FinderMode) {
  const search = useSettledTerm();
  const list = useOrderList(search.settled, {
    ...NO_FILTERS,
    businessLines: mode.kind === "copy" ? [mode.businessLine] : [],
  });
  const [previewed, setPreviewed] = useState<OrderListRow>();
  // Stores whole choices rather than ids, because the next search may no longer list them.
  const [picks, setPicks] = useState<readonly FinderChoice[]>([]);
  const [movedTo, setMovedTo] = useState<{ readonly term: string; readonly id: string }>();
  const [awaitedTerm, setAwaitedTerm] = useState<string>();

  const typedNumber = bareOrderNumber(list?.term ?? "");
  const hasTypedNumber = ({ row }: FinderChoice) => row.order.orderNumber === typedNumber;
  // Among the newer orders of whoever has the number in a phone number, they would be out of sight.
  const choices = (list ? choicesOf(list, mode) : []).toSorted(
    (a, b) => Number(hasTypedNumber(b)) - Number(hasTypedNumber(a)),
  );
  // Without its device code, the number can be that of several orders. Enter must not open the newest of them.
  const isAmbiguous = choices.some((choice) => hasTypedNumber(choice) && choice.row.id !== choices[0]?.row.id);
  const highlighted =
    choices.find(({ id }) => movedTo?.term === list?.term && id === movedTo?.id) ??
    (isAmbiguous ? undefined : choices.find((choice) => answersTerm(choice, list?.term ?? "")));
  const isPicked = (id: string) => picks.some((pick) => pick.id === id);

  function choose(choice: FinderChoice) {
    if (mode.kind === "open") setPreviewed(choice.row);
    else setPicks(isPicked(choice.id) ? picks.filter(({ id }) => id !== choice.id) : [...picks, choice]);
  }

  function highlight({ id }: FinderChoice) {
    if (list) setMovedTo({ term: list.term, id });
  }

  // A scanner presses Enter while the rows of the previous term are still shown. Those must never be chosen.
  if (awaitedTerm !== undefined && list?.term === awaitedTerm) {
    setAwaitedTerm(undefined);
    if (highlighted) choose(highlighted);
  }

  return {
    term: search.term,
    list,
    isBusy: list?.term !== search.settled,
    choices,
    highlighted,
    /** As it was in the list. */
    previewed,
    isPicked,
    picked: picks.toSorted(inListOrder).flatMap(({ garment }) => garment ?? []),
    choose,
    highlight,
    back: () => setPreviewed(undefined),
    type(text: string) {
      setAwaitedTerm(undefined);
      search.type(text);
    },
    submit(text: string) {
      search.settle(text);
      setAwaitedTerm(text);
    },
    move(by: 1 | -1) {
      const next = choices[highlighted ? choices.indexOf(highlighted) + by : 0];
      if (next) highlight(next);
    },
  };
}

/** A copy is made from the answers of a garment, and a goods line has none. */
const choicesOf = ({ rows }: OrderList, mode: FinderMode): FinderChoice[] =>
  mode.kind === "open"
    ? rows.map((row) => ({ id: row.id, row }))
    : rows.flatMap((row) =>
        row.garments.filter(({ goodsLine }) => !goodsLine).map((garment) => ({ id: garment.id, row, garment })),
      );

/** The tag of one garment must never pick another garment of its order. */
function answersTerm({ row, garment }: FinderChoice, term: string): boolean {
  const named = termNamesGarment(term, row.order);
  return !garment || named === undefined || garment.detailNumber === named;
}

const inListOrder = (a: FinderChoice, b: FinderChoice): number =>
  compareInstants(b.row.order.createdAt, a.row.order.createdAt) ||
  (a.garment?.detailNumber ?? 0) - (b.garment?.detailNumber ?? 0);
