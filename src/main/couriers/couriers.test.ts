/*
 * Checks the courier requests without a network, by passing in a fake `askServer`. The first test
 * records each path and request and compares them with an exact list. The second answers with a
 * proxy's JSON and expects the calls that name a member to refuse it.
 */
import { expect, test } from "vitest";
import { createCouriers, tappeRecordRoute } from "#main/couriers/couriers.ts";
import { bodyOf } from "#main/sync/answers.ts";
import { postOf, type ServerRequest } from "#main/sync/transport.ts";

test("each request goes to its path, with its values encoded and its body unchanged", async () => {
  const sent: [string, ServerRequest | undefined][] = [];
  const couriers = createCouriers({
    // Takes no member argument, so this test covers only paths and requests.
    askServer: async (path, request) => {
      sent.push([path, request]);
      return "answer";
    },
  });
  // The `unknown` field shows that a body is passed on whole, not rebuilt from known fields.
  const refund = { clientRefundId: "r", unknown: [1] };
  const outcome = { outcome: "failed", failureCode: "PRINTING_HALTED" } as const;
  // The slash must stay inside one path segment, so it is sent as %2F.
  expect(await couriers.claimPrintRequest("a/b")).toBe("answer");
  await couriers.finishPrintRequest({ id: "p", result: outcome });
  await couriers.fetchStockElsewhere({ productId: "p&q", userId: "u" });
  await couriers.postTillAlertAction({ userId: "u", id: "x?y", action: "review" });
  await couriers.postUnlinkedRefund(refund);
  await couriers.postTappe(tappeRecordRoute("tiles", "t#1", "deactivate"), { userId: "u" });
  expect(sent).toEqual([
    // No body, and so no content type.
    ["/v1/print-requests/a%2Fb/claim", { method: "POST" }],
    ["/v1/print-requests/p/done", postOf(outcome)],
    ["/v1/sync/stock-elsewhere?productId=p%26q&userId=u", undefined],
    ["/v1/sync/alerts/x%3Fy/review", postOf({ userId: "u" })],
    ["/v1/sync/unlinked-refunds", postOf(refund)],
    ["/v1/sync/tappe/tiles/t%231/deactivate", postOf({ userId: "u" })],
  ]);
});

type Couriers = ReturnType<typeof createCouriers>;

// Each row calls a method that names the member its answer must have.
test.each<[string, (couriers: Couriers) => Promise<unknown>]>([
  ["a return", (couriers) => couriers.postReturn({})],
  ["a refund without a ticket", (couriers) => couriers.postUnlinkedRefund({})],
  ["a day's refunds without a ticket", (couriers) => couriers.fetchUnlinkedRefundDay("2026-03-10")],
  ["an order's returns", (couriers) => couriers.fetchReturnsByOrder("o")],
  ["a piece's sales", (couriers) => couriers.fetchGoodsSales("v")],
  ["the alerts", (couriers) => couriers.fetchTillAlerts("u")],
  ["the number of alerts", (couriers) => couriers.fetchTillAlertCount("u")],
  ["earlier alerts", (couriers) => couriers.fetchTillAlertHistory({ userId: "u", view: "handled" })],
])("JSON of a proxy does not count as head office's answer about %s", async (_, ask) => {
  // The real `bodyOf` reads this answer. It is valid JSON, so the refusal must come from the
  // missing member and not from parsing.
  const behindProxy = createCouriers({
    askServer: async (_path, _request, member) => bodyOf(`{"message":"Please sign in"}`, member),
  });
  await expect(ask(behindProxy)).rejects.toMatchObject({ code: "NETWORK_UNAVAILABLE" });
});
