/*
 * Draws the links above a design screen: one back to the order, present only when the router state
 * holds a way back, and one to the list of designs. The second passes the same state along, so the
 * way back outlives the move to the list.
 */
import ArrowLeft from "lucide-react/icons/arrow-left";
import { useMemo } from "react";
import { useLocation } from "react-router";
import { returnToOf } from "#ui/components/return-to.ts";
import { BackLink, ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The way back to an order, as the router state that every link between the design screens hands on. */
export function useReturnState(): { readonly returnTo: string } | undefined {
  const returnTo = returnToOf(useLocation().state);
  // Memoised on the text, so that renders with the same way back share one object.
  return useMemo(() => (returnTo ? { returnTo } : undefined), [returnTo]);
}

export function BackToOrderLink() {
  const t = useStrings();
  const state = useReturnState();
  return (
    state && (
      <ButtonLink variant="secondary" size="sm" to={state.returnTo}>
        <ArrowLeft className="mirrored" />
        {t.tdBackToOrder}
      </ButtonLink>
    )
  );
}

export function HeaderLinks() {
  const t = useStrings();
  return (
    <>
      <BackToOrderLink />
      <BackLink to={ROUTES.tappeList.path} state={useReturnState()}>
        {t.tdAllDesigns}
      </BackLink>
    </>
  );
}
