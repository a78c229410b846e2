import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { customerOfDraft$ } from "#ui/db/customers/same-customer.ts";
import { draft$, draftsForStore$ } from "#ui/db/orders/drafts.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";

const NO_DRAFTS: readonly OrderDraft[] = [];

/** `undefined` while it loads and without an id; `null` when there is no such draft. */
export const useDraft = (id: string | undefined): OrderDraft | null | undefined => useFreshStream(draft$, id);

/** As `useDraft`. Never the previous draft's customer: the order prints this name. */
export const useDraftCustomer = (id: string | undefined): Customer | null | undefined =>
  useFreshStream(customerOfDraft$, id);

/** All drafts of the active store, most recently changed first, the one on screen and empty ones included. */
export const useParkedDrafts = (): readonly OrderDraft[] =>
  useFreshStream(draftsForStore$, useSession().session?.activeStoreId) ?? NO_DRAFTS;
