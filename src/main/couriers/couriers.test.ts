import { expect, test } from "vitest";
import { createCouriers, tappeRecordRoute } from "#main/couriers/couriers.ts";
import { postOf, type ServerRequest } from "#main/sync/transport.ts";

test("each request goes to its path, with its values encoded and its body unchanged", async () => {
  const sent: [string, ServerRequest | undefined][] = [];
  const couriers = createCouriers({
    askServer: async (path, request) => {
      sent.push([path, request]);
      return "answer";
    },
  });
  const refund = { clientRefundId: "r", unknown: [1] };
  const outcome = { outcome: "failed", failureCode: "PRINTING_HALTED" } as const;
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
