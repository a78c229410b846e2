import type { ServerResponse } from "node:http";
import type { Faults } from "#dev/head-office/faults.ts";
import { HANDLED } from "#dev/head-office/http.ts";
import type { StreamEvent } from "#dev/head-office/wire.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";

const PATH = "/v1/sync/stream";
/** A terminal that stops reading is disconnected; it catches up when it reconnects. */
const MAX_WAITING_BYTES = 8 * 1024 * 1024;

export type Streams = ReturnType<typeof createStreams>;

/** The open event streams of the terminals. */
export function createStreams(faults: Faults, heartbeatMs: number) {
  const open = new Map<ServerResponse, Device>();
  const heartbeat = setInterval(() => send({ type: "heartbeat" }), heartbeatMs);
  heartbeat.unref();

  return {
    open(device: Device, response: ServerResponse): typeof HANDLED {
      response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-cache" });
      response.flushHeaders();
      response.on("close", () => open.delete(response));
      if (faults.trigger("silent-stream", PATH)) return HANDLED;
      open.set(response, device);
      // The terminal pulls whatever it missed.
      write(response, { type: "resync", reason: "the stream has just been opened" });
      return HANDLED;
    },
    send,

    /** `end` closes the streams cleanly, like a restarting server. `cut` breaks them, like a network failure. */
    drop(how: "end" | "cut", isMeant: (device: Device) => boolean = () => true): void {
      for (const [response, device] of open) {
        if (!isMeant(device)) continue;
        open.delete(response);
        if (how === "end") response.end();
        else response.destroy();
      }
    },
    close: (): void => clearInterval(heartbeat),
  };

  function send(event: StreamEvent, isMeant: (device: Device) => boolean = () => true): void {
    for (const [response, device] of open) if (isMeant(device)) write(response, event);
  }

  function write(response: ServerResponse, event: StreamEvent): void {
    const frame = `data: ${JSON.stringify(event)}\n\n`;
    const slow = faults.trigger("slow", PATH);
    if (slow) setTimeout(() => response.write(frame), slow.ms);
    else response.write(frame);
    if (response.writableLength > MAX_WAITING_BYTES) response.destroy();
  }
}
