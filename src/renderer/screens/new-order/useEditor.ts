/*
 * Holds what the order screen shows at the moment: the selected garment, goods or garment form,
 * the list of parked orders, and the lines whose gaps are marked. `goTo` turns the place of an
 * obstacle into a change of this state, a move of the focus, or both. A field of a garment cannot
 * be focused directly, so its id is left in the state until `fieldFocused` clears it.
 */
import { useState } from "react";
import type { ObstaclePlace } from "#shared/business/orders/order-obstacles.ts";
import { CLOTH_GROUP_ID, QUANTITY_ID, TRIAL_GROUP_ID } from "#ui/features/garment-form/field-anchors.ts";
import {
  DISCOUNT_ID,
  dropFocusMove,
  focusCustomerBox,
  focusDetail,
  focusGoodsScan,
  focusLineSelect,
  goToGoodsLine,
  PROMISED_DAY_ID,
} from "#ui/screens/new-order/focus.ts";
import type { OrderInProgress } from "#ui/screens/new-order/useOrderInProgress.ts";

type EditorMode = "goods" | "other";

interface EditorState {
  readonly selectedId?: string | undefined;
  /** What the editor shows on a business line that sells goods. */
  readonly mode: EditorMode;
  readonly showParked: boolean;
  /** The lines that a take was tried with: their missing values show as issues. */
  readonly triedIds: readonly string[];
  readonly pendingFocusFieldId?: string | undefined;
}

const FORM_ROWS = { quantity: QUANTITY_ID, trial: TRIAL_GROUP_ID, cloth: CLOTH_GROUP_ID };
const ORDER_FIELDS = {
  "business-line": focusLineSelect,
  customer: focusCustomerBox,
  discount: () => focusDetail(DISCOUNT_ID),
  "promised-day": () => focusDetail(PROMISED_DAY_ID),
};

const FRESH: EditorState = { mode: "goods", showParked: false, triedIds: [] };

export type Editor = ReturnType<typeof useEditor>;

/** What the rail and the editor column show. None of it is stored. */
export function useEditor({ work, sellsGoods }: OrderInProgress, opensOnParked: boolean) {
  const [state, setState] = useState({ ...FRESH, showParked: opensOnParked });
  // Merges into the latest state, so several changes made in one event all survive.
  const change = (changes: Partial<EditorState>) => setState((current) => ({ ...current, ...changes }));
  // Falls back to the last garment when none was selected or the selected one has left the order.
  // It is undefined in an order without garments.
  const selected = work.find(({ garment }) => garment.orderDetailId === state.selectedId) ?? work.at(-1);

  function show(selectedId: string, pendingFocusFieldId?: string) {
    // The form moves the focus to that field.
    if (pendingFocusFieldId) dropFocusMove();
    // Without a field id this also clears an earlier request, which would otherwise pull the focus
    // in the newly shown garment.
    change({ selectedId, mode: "other", showParked: false, pendingFocusFieldId });
  }

  function goTo(place: ObstaclePlace | { readonly kind: "scans" }) {
    if (place.kind === "scans") {
      change({ mode: "goods", showParked: false });
      focusGoodsScan();
    } else if (!("lineId" in place)) ORDER_FIELDS[place.kind]();
    else if (place.kind === "garment") show(place.lineId, place.fieldId);
    else if (place.kind !== "goods") show(place.lineId, FORM_ROWS[place.kind]);
    else {
      // The mode stays as it is here, unlike for scans, which need the goods side on show.
      change({ showParked: false });
      goToGoodsLine(place.lineId);
    }
  }

  return {
    ...state,
    selected,
    goodsMode: sellsGoods && state.mode === "goods",
    show,
    goTo,
    setMode: (mode: EditorMode) => change({ mode }),
    setShowParked: (showParked: boolean) => change({ showParked }),
    markTried: (triedIds: readonly string[]) => change({ triedIds }),
    fieldFocused: () => change({ pendingFocusFieldId: undefined }),
    reset: () => setState(FRESH),
  };
}
