/*
 * Maps each courier call to one request to head office: a path, a query or a body, and for some
 * calls the member that the answer must have. Reads go through `get` and writes with a body
 * through `post`, and both end in the transport's `askServer`. Nothing is kept between calls.
 */
import type { AcceptedRequestOf } from "#bridge/contract.ts";
import { queryOf } from "#main/net/fetch.ts";
import { postOf, type SyncTransport } from "#main/sync/transport.ts";

/**
 * Looks up the accepted payload by channel name, so the methods below follow the bridge contract.
 */
type AcceptedRequests = {
  [C in "alerts:history" | "alerts:act" | "stock:elsewhere" | "print-request:finish"]: AcceptedRequestOf<C>;
};

export type Couriers = ReturnType<typeof createCouriers>;

/**
 * Requests that only head office can serve. While offline they are refused without being sent. Each resolves to the
 * server's JSON, which must have the given member: a proxy may answer with JSON of its own.
 */
export function createCouriers({ askServer }: Pick<SyncTransport, "askServer">) {
  // The question mark is always added, so callers pass at least one query value. Without a member,
  // none is asked for in the answer.
  const get = (path: string, query: Readonly<Record<string, string>>, member?: string) =>
    askServer(`${path}?${queryOf(query)}`, undefined, member);
  const post = (path: string, body: unknown, member?: string) => askServer(path, postOf(body), member);

  return {
    listPendingPrintRequests: () => get("/v1/print-requests", { status: "pending" }, "requests"),
    listClaimedPrintRequests: () => get("/v1/print-requests", { status: "claimed" }),
    listPendingProductTagsRequests: () => get("/v1/print-requests/tags", { status: "pending" }),
    listClaimedProductTagsRequests: () => get("/v1/print-requests/tags", { status: "claimed" }),
    // Does not use `post`, because a claim has no body and so no content type.
    claimPrintRequest: (id: string) => askServer(requestPath(id, "claim"), { method: "POST" }),
    // The id goes into the path, and only the result is sent as the body.
    finishPrintRequest: ({ id, result }: AcceptedRequests["print-request:finish"]) =>
      post(requestPath(id, "done"), result),

    fetchStockElsewhere: ({ productId, userId }: AcceptedRequests["stock:elsewhere"]) =>
      get("/v1/sync/stock-elsewhere", { productId, userId }),

    fetchTillAlerts: (userId: string) => get("/v1/sync/alerts", { userId }, "branch"),
    fetchTillAlertCount: (userId: string) => get("/v1/sync/alerts/count", { userId }, "unseen"),
    fetchTillAlertHistory: ({ userId, view }: AcceptedRequests["alerts:history"]) =>
      get("/v1/sync/alerts/history", { userId, view }, "items"),
    postTillAlertsSeen: (userId: string) => post("/v1/sync/alerts/seen", { userId }),
    postTillAlertAction: ({ userId, id, action }: AcceptedRequests["alerts:act"]) =>
      post(`/v1/sync/alerts/${encodeURIComponent(id)}/${encodeURIComponent(action)}`, { userId }),

    postReturn: (body: unknown) => post("/v1/sync/returns", body, "return"),
    fetchReturnsByOrder: (orderId: string) => get("/v1/sync/returns", { orderId }, "items"),
    fetchGoodsSales: (variantId: string) => get("/v1/sync/goods-sales", { variantId }, "items"),
    postUnlinkedRefund: (body: unknown) => post("/v1/sync/unlinked-refunds", body, "refund"),
    fetchUnlinkedRefundDay: (businessDate: string) => get("/v1/sync/unlinked-refunds", { businessDate }, "items"),

    // The route goes into the path as it stands, so any id in it must already be encoded, as
    // `tappeRecordRoute` does.
    postTappe: (route: string, body: unknown) => post(`/v1/sync/tappe/${route}`, body),
  };
}

/**
 * Only the id can hold special characters. For "tiles", "t#1" and "deactivate" the route is
 * tiles/t%231/deactivate; a bare # would start a fragment and cut off the action.
 */
export const tappeRecordRoute = (
  kind: "sets" | "tiles",
  id: string,
  action: "update" | "set-default" | "deactivate" | "reactivate",
): string => `${kind}/${encodeURIComponent(id)}/${action}`;

/**
 * Encoding keeps an id in one segment: "a/b" with "claim" gives /v1/print-requests/a%2Fb/claim.
 */
const requestPath = (id: string, step: "claim" | "done") => `/v1/print-requests/${encodeURIComponent(id)}/${step}`;
