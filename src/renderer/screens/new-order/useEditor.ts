import { useState } from "react";
import { useLocation } from "react-router";
import type { ClothPending } from "#ui/features/cloth/useClothEditor.ts";
import { CLOTH_GROUP_ID } from "#ui/features/garment-form/field-anchors.ts";
import { focusCustomerBox, focusLineSelect, goToGoodsLine } from "#ui/screens/new-order/focus.ts";
import type { ObstaclePlace } from "#ui/screens/new-order/take-checks.ts";
import type { Ticket } from "#ui/screens/new-order/useTicket.ts";

type EditorMode = "goods" | "other";

interface EditorState {
  readonly selectedId?: string | undefined;
  /** What the editor shows on a business line that sells goods. */
  readonly mode: EditorMode;
  readonly showParked: boolean;
  /** A take was tried, so missing values show as issues. */
  readonly attempted: boolean;
  readonly pendingFocusFieldId?: string | undefined;
  /** What the cloth of garments still needed when another garment was opened, by line. */
  readonly unfinishedCloth: Readonly<Record<string, ClothPending>>;
}

const FRESH: EditorState = { mode: "goods", showParked: false, attempted: false, unfinishedCloth: {} };

export type Editor = ReturnType<typeof useEditor>;

/** What the rail and the editor column show. None of it is stored. */
export function useEditor({ work, sellsGoods }: Ticket) {
  const arrival: unknown = useLocation().state;
  const [state, setState] = useState({ ...FRESH, showParked: asksForParked(arrival) });
  const [clothPending, setClothPending] = useState<ClothPending>(null);
  const [clothNudge, setClothNudge] = useState(0);
  const change = (changes: Partial<EditorState>) => setState((current) => ({ ...current, ...changes }));
  const nudgeCloth = () => setClothNudge((count) => count + 1);
  const selected = work.find(({ garment }) => garment.orderDetailId === state.selectedId) ?? work.at(-1);

  function show(selectedId: string, pendingFocusFieldId?: string) {
    const leftCloth = selected && { [selected.garment.orderDetailId]: clothPending };
    setState((current) => ({
      ...current,
      selectedId,
      mode: "other",
      showParked: false,
      pendingFocusFieldId,
      unfinishedCloth: { ...current.unfinishedCloth, ...leftCloth, [selectedId]: null },
    }));
  }

  function goTo(place: ObstaclePlace) {
    if (place.kind === "garment") show(place.lineId, place.fieldId);
    else if (place.kind === "cloth") show(place.lineId, CLOTH_GROUP_ID);
    else if (place.kind === "goods") {
      change({ showParked: false });
      goToGoodsLine(place.lineId);
    } else if (place.kind === "pending-cloth") nudgeCloth();
    else if (place.kind === "customer") focusCustomerBox();
    else focusLineSelect();
  }

  return {
    ...state,
    selected,
    goodsMode: sellsGoods && state.mode === "goods",
    clothPending,
    clothNudge,
    setClothPending,
    nudgeCloth,
    show,
    goTo,
    setMode: (mode: EditorMode) => change({ mode }),
    setShowParked: (showParked: boolean) => change({ showParked }),
    markAttempted: () => change({ attempted: true }),
    fieldFocused: () => change({ pendingFocusFieldId: undefined }),
    reset: () => setState(FRESH),
  };
}

const asksForParked = (state: unknown): boolean =>
  typeof state === "object" && state !== null && "parked" in state && state.parked === true;
