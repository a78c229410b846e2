/*
 * Connects one page-wide consumer to the sync connection, to sync events and to a printer, and
 * hands its queue to the screens. Starting wires these up, and the returned function undoes all of
 * them, while the consumer itself lives on for the next start.
 */
import { subscribe } from "#bridge/page/client.ts";
import { getReplicationStatus, subscribeToReplicationStatus } from "#ui/db/replication/replication.ts";
import { RequestConsumer } from "#ui/features/print-requests/consumer.ts";
import type { RequestPrinter } from "#ui/features/print-requests/requests.ts";

/** One for the life of the page, so that signing out and in again prints nothing twice. */
const consumer = new RequestConsumer();

export const getPrintRequests = consumer.queue.current;
export const subscribeToPrintRequests = consumer.queue.subscribe;
export const printQueuedRequest = (id: string): Promise<void> => consumer.printQueued(id);

/** Returns the stop function. */
export function startPrintRequestConsumer(printer: RequestPrinter): () => void {
  const noteConnection = () => consumer.setOnline(getReplicationStatus().connection.state === "online");
  // Passes on the present connection state before the consumer starts, rather than waiting for the
  // next change.
  noteConnection();
  const stops = [
    subscribeToReplicationStatus(noteConnection),
    subscribe("sync:event", ({ type }) => {
      if (type === "print" || type === "resync") consumer.askForPass();
    }),
    consumer.start(printer),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
