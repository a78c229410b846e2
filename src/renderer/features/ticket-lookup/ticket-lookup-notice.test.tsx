/*
 * Checks which words, how many badges and which link the notice of a ticket lookup shows, given
 * the garments of an order, the garment number asked for and whether the order lines have been
 * pulled. The tests render the notice against a till opened for them and read the result from the
 * DOM. The replication status is mocked through one shared set, which a row of the table fills
 * before it renders.
 */
import ReceiptText from "lucide-react/icons/receipt-text";
import { expect, test, vi } from "vitest";
import { garment, sample } from "#shared/business/testing/documents.ts";
import { IDLE } from "#ui/db/replication/status.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";

/**
 * Hoisted because vitest moves vi.mock above the imports, and its factory must find the set
 * already there. The mock hands out this same set, so a test changes the status by adding to it or
 * clearing it.
 */
const pulled = vi.hoisted(() => new Set<string>());
vi.mock("#ui/db/replication/replication.ts", async (original) => ({
  ...(await original<object>()),
  getReplicationStatus: () => ({ ...IDLE, ready: pulled }),
}));

/**
 * Garment 1 is cancelled and garment 2 delivered, so asking for 1 or 2 tells the two endings
 * apart, while 7 matches neither. For 7 the answer hangs on the pull: with the lines pulled it
 * does not exist and the link drops it; without them it may still arrive, and the link keeps
 * garment=07.
 */
const garments = [garment(1, 100, { status: "cancelled" }), garment(2, 100, { status: "delivered" })];

test.each([
  { level: "order", named: 2, isPulled: true, says: t.ticketNothingOutstanding, badges: 2, link: "/orders/o" },
  { level: "garment", named: 1, isPulled: true, says: t.ticketAllCancelled, badges: 1, link: "/orders/o?garment=01" },
  { level: "garment", named: 2, isPulled: true, says: t.ticketAllCollected, badges: 1, link: "/orders/o?garment=02" },
  { level: "garment", named: 7, isPulled: true, says: t.ticketNoSuchGarment, badges: 0, link: "/orders/o" },
  {
    level: "garment",
    named: 7,
    isPulled: false,
    says: t.ticketGarmentArriving,
    badges: 0,
    link: "/orders/o?garment=07",
  },
] as const)(
  "says where the ticket is, in a list of $level rows asked for garment $named (pulled: $isPulled)",
  async (row) => {
    // The set outlives a row. Without clearing, the last row would still see order_details as
    // pulled.
    pulled.clear();
    if (row.isPulled) pulled.add("order_details");
    const order = sample("orders", { id: "o" });
    const lookup = { kind: "here", label: "T1-0005", order, garments, detailNumber: row.named } as const;
    const { container } = renderScreen(
      <TicketLookupNotice lookup={lookup} level={row.level} icon={ReceiptText} filtered={false} openTicket={{}} />,
      await openTestTill(),
    );
    expect(container.textContent).toContain(row.says);
    expect(container.querySelectorAll("[data-slot=badge]")).toHaveLength(row.badges);
    expect(container.querySelector("a")?.getAttribute("href")).toBe(row.link);
  },
);

test("the goods of a cancelled sale were not collected, although their lines stay delivered", async () => {
  const order = sample("orders", { id: "o", businessLine: "retail", cancelledAt: "2026-01-01T00:00:00.000Z" });
  // slice(1) leaves garment 2 alone, which is delivered, so the cancelled wording can come only
  // from the order's cancelledAt.
  const lookup = { kind: "here", label: "T1-0005", order, garments: garments.slice(1) } as const;
  const { container } = renderScreen(
    <TicketLookupNotice lookup={lookup} level="garment" icon={ReceiptText} filtered={false} />,
    await openTestTill(),
  );
  expect(container.textContent).toContain(t.ticketAllCancelled);
});
