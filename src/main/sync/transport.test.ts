import type { IncomingMessage, ServerResponse } from "node:http";
import { expect, onTestFinished, test, vi } from "vitest";
import type { PushChannel } from "#bridge/channels.ts";
import type { PushOf } from "#bridge/contract.ts";
import type { SyncStatus } from "#bridge/sync.ts";
import { createSyncTransport, type TransportOptions } from "#main/sync/transport.ts";
import { createTestClock, eventually } from "#main/testing/clock.ts";
import { bodyOfRequest, startTestServer } from "#main/testing/server.ts";
import { appError, AppError, errorItem, type ErrorCode } from "#shared/errors.ts";

const STREAM = "GET /v1/sync/stream";
const PROBE = "GET /v1/sync/pull?collection=brands&limit=1";
const ACCEPTED = { conflicts: [], rejected: [] };
const PULL = { collection: "brands", checkpoint: null, limit: 50 } as const;
const OFFLINE = "The terminal cannot reach the sync server, so this request was not sent.";

type Answer = (response: ServerResponse, request: IncomingMessage) => unknown;

/** Starts a transport against a server that responds to the stream and to other requests as the test specifies. */
async function startTill(answers: { stream?: Answer; request?: Answer }, options: Partial<TransportOptions> = {}) {
  const { stream = openStream, request = json({ documents: [], checkpoint: null }) } = answers;
  const server = await startTestServer((incoming, response) =>
    incoming.url === "/v1/sync/stream" ? stream(response, incoming) : request(response, incoming),
  );
  const events: unknown[] = [];
  const statuses: string[] = [];
  const clock = createTestClock();
  const noteServerContact = vi.fn<() => void>();
  const transport = createSyncTransport({
    netFetch: (url, init) => fetch(url, init),
    clock,
    resolveEndpoint: async () => ({ origin: server.origin, headers: { authorization: "Bearer secret" } }),
    push: <C extends PushChannel>(channel: C, payload: PushOf<C>) => {
      if (channel === "sync:event") events.push(payload);
      else statuses.push(textOf(payload as SyncStatus));
    },
    noteServerContact,
    random: () => 0.999_999,
    ...options,
  });
  onTestFinished(() => transport.stopSync());
  const streams = () => server.asked.filter((line) => line === STREAM).length;
  return { ...transport, server, events, statuses, clock, streams, noteServerContact };
}

const textOf = ({ state, failureCode }: SyncStatus) => (failureCode ? `${state} ${failureCode}` : state);
const openStream: Answer = (response) => response.writeHead(200).write(": hello\n\n");
const HOLD_BACK: Answer = () => {};
const json =
  (body: unknown, status = 200): Answer =>
  (response) =>
    response.writeHead(status).end(JSON.stringify(body));
const refusal = (code: ErrorCode) => new AppError([errorItem(code, "Refused.")]).toPayload();
const failureOf = async (promise: Promise<unknown>) => {
  const error = await promise.then(
    () => null,
    (thrown: unknown) => thrown,
  );
  if (error instanceof AppError) return { code: error.code, message: error.message };
  throw new Error("expected an AppError");
};

test("events arrive whole however the network splits them, and heartbeats are not forwarded", async () => {
  const bytes = Buffer.from(
    [
      'data: {"type":"heartbeat"}\n\n',
      'event: change\r\ndata:{"collection":"brands",\r\ndata: "documents":[{"name":"خیاطی"}],"checkpoint":null}\r\n\r\n',
      "data: not json\n\n",
      'data: {"type":"print"}\n\n',
      'data: {"type":"alerts"',
    ].join(""),
  );
  const till = await startTill({
    stream: async (response) => {
      response.writeHead(200);
      for (let at = 0; at < bytes.length; at += 7) {
        response.write(bytes.subarray(at, at + 7));
        // oxlint-disable-next-line no-await-in-loop -- each piece travels alone
        await new Promise(setImmediate);
      }
    },
  });
  expect(till.startSync().state).toBe("connecting");
  await eventually(() => expect(till.events).toHaveLength(2));
  expect(till.events).toEqual([
    { collection: "brands", documents: [{ name: "خیاطی" }], checkpoint: null },
    { type: "print" },
  ]);
  expect(till.statuses).toEqual(["connecting", "online"]);
  // Once for every event, including the heartbeat.
  expect(till.noteServerContact).toHaveBeenCalledTimes(3);
});

test("pull and push send the terminal's credential and pass their data through unchanged", async () => {
  const seen: unknown[] = [];
  const till = await startTill({
    request: async (response, request) => {
      seen.push([request.headers.authorization, request.url, await bodyOfRequest(request)]);
      const isPush = request.method === "POST";
      json(isPush ? ACCEPTED : { documents: [], checkpoint: { updatedAt: "t", id: "x" } })(response, request);
    },
  });
  till.startSync();
  expect(await till.syncPull(PULL)).toEqual({ documents: [], checkpoint: { updatedAt: "t", id: "x" } });
  await till.syncPull({ ...PULL, checkpoint: { updatedAt: "2026-01-01T00:00:00+03:30", id: "a&b" } });
  const rows = [{ newDocumentState: { id: "a" } }];
  expect(await till.syncPush({ collection: "orders", rows })).toEqual(ACCEPTED);
  expect(seen).toEqual([
    ["Bearer secret", "/v1/sync/pull?collection=brands&limit=50", ""],
    [
      "Bearer secret",
      "/v1/sync/pull?collection=brands&limit=50&updatedAt=2026-01-01T00%3A00%3A00%2B03%3A30&id=a%26b",
      "",
    ],
    ["Bearer secret", "/v1/sync/push", JSON.stringify({ collection: "orders", rows })],
  ]);
  expect(till.noteServerContact.mock.calls.length).toBeGreaterThanOrEqual(3);
});

test("a terminal that has not started sends nothing but the probe", async () => {
  const till = await startTill({});
  expect(await failureOf(till.syncPull(PULL))).toEqual({ code: "NETWORK_UNAVAILABLE", message: OFFLINE });
  expect(till.server.asked).toEqual([]);
  expect(await till.syncProbe()).toEqual({ reachable: true, roundTripMs: expect.any(Number) });
  expect(till.server.asked).toEqual([PROBE]);
});

test.each<[string, Answer, string]>([
  ["accepts the connection and never answers", HOLD_BACK, "connecting"],
  [
    "opens the stream and never says a word",
    (response) => response.writeHead(200).flushHeaders(),
    "offline NETWORK_UNAVAILABLE",
  ],
  ["refuses and never ends its reason", (response) => response.writeHead(403).write("{"), "connecting"],
])(
  "a server that %s is disconnected after 45 seconds, and requests still work meanwhile",
  async (_, stream, status) => {
    const till = await startTill({ stream });
    till.startSync();
    await eventually(() => expect(till.streams()).toBe(1));
    await till.syncPull(PULL);
    expect(till.streams()).toBe(1);
    till.clock.pass(45_000);
    await till.clock.untilAwaited(1000);
    expect(till.statuses.at(-1)).toBe(status);
    till.clock.pass(1000);
    await eventually(() => expect(till.streams()).toBe(2));
  },
);

test("a slow stream stays open: part of an event resets the timeout like a heartbeat", async () => {
  let drip = () => {};
  const till = await startTill({
    stream: (response) => {
      response.writeHead(200).flushHeaders();
      drip = () => void response.write("d");
    },
  });
  till.startSync();
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  for (let drop = 0; drop < 3; drop++) {
    // oxlint-disable-next-line no-await-in-loop -- each drop begins the wait anew
    await till.clock.untilAwaited(45_000);
    till.clock.pass(40_000);
    drip();
  }
  await till.clock.untilAwaited(45_000);
  expect(till.statuses).toEqual(["connecting", "online"]);
});

test("retry delays grow after failures, and reset after a stream has stayed open for 30 seconds", async () => {
  const cutAfterOpening: Answer = (response) => response.writeHead(200).write(":\n", () => response.destroy());
  let cut = () => {};
  const stayOpen: Answer = (response) => {
    response.writeHead(200).write(":\n");
    cut = () => response.destroy();
  };
  const answers: Answer[] = [cutAfterOpening, stayOpen, (response) => response.writeHead(200).end()];
  const till = await startTill(
    {
      stream: (response, request) => {
        if (till.streams() <= 7) response.destroy();
        else answers.shift()?.(response, request);
      },
    },
    { random: () => 0.9 },
  );
  till.startSync();
  for (const ms of [900, 1800, 3600, 7200, 14_400, 27_000, 27_000, 27_000, 30_000]) {
    // oxlint-disable-next-line no-await-in-loop -- one after another
    await till.clock.untilAwaited(ms);
    till.clock.pass(ms);
  }
  cut();
  await till.clock.untilAwaited(900);
  till.clock.pass(900);
  // Staggers terminals whose streams the server closed at the same time.
  await till.clock.untilAwaited(27_000);
  expect(till.statuses.slice(-2)).toEqual(["online", "connecting"]);
});

test("a terminal that head office turns away asks again within minutes, for ever, and is back once it is accepted", async () => {
  const answers = [json("<h1>Not here</h1>", 404), ...Array<Answer>(3).fill(json(refusal("DEVICE_REVOKED"), 403))];
  const till = await startTill({
    stream: (response, request) => (answers.shift() ?? openStream)(response, request),
    request: json(refusal("DEVICE_REVOKED"), 403),
  });
  till.startSync();
  for (const ms of [1000, 300_000, 300_000]) {
    // oxlint-disable-next-line no-await-in-loop -- one after another
    await till.clock.untilAwaited(ms);
    till.clock.pass(ms);
  }
  await till.clock.untilAwaited(300_000);
  expect(till.statuses).toEqual(["connecting", "offline INTERNAL_ERROR", "connecting", "offline DEVICE_REVOKED"]);
  expect(await failureOf(till.syncPull(PULL))).toEqual({ code: "DEVICE_REVOKED", message: "Refused." });
  // After the first answer, which was no refusal of the terminal, it also tried a request.
  expect(till.server.asked).toEqual([STREAM, PROBE, STREAM, STREAM, STREAM]);
  expect(await till.syncProbe()).toEqual({ reachable: false, failureCode: "DEVICE_REVOKED" });

  till.clock.pass(300_000);
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  expect(await failureOf(till.syncPull(PULL))).toMatchObject({ message: "Refused." });
  expect(till.server.asked.at(-1)).toBe("GET /v1/sync/pull?collection=brands&limit=50");
});

test.each([
  ["login", "text/html", "<h1>Wi-Fi</h1>"],
  ["maintenance", "application/json", '{"status":"maintenance"}'],
])("a %s page that answers everything with 200 is not head office", async (_, type, text) => {
  const page: Answer = (response) => response.writeHead(200, { "content-type": type }).end(text);
  const till = await startTill({ stream: page, request: page });
  till.startSync();
  await eventually(() => expect(till.statuses).toEqual(["connecting", "offline NETWORK_UNAVAILABLE"]));
  expect(await till.syncProbe()).toEqual({ reachable: false, failureCode: "NETWORK_UNAVAILABLE" });
  expect(till.noteServerContact).not.toHaveBeenCalled();
});

test.each([
  ["answers 502 to the stream", (response) => response.writeHead(502).end("<h1>Bad gateway</h1>")],
  ["has a page of its own for it", (response) => response.writeHead(200, { "content-type": "text/html" }).end("No.")],
  ["holds the stream back for ever", HOLD_BACK],
] satisfies [string, Answer][])(
  "a proxy that %s lets requests through, as long as head office is there",
  async (_, stream) => {
    let isThere = true;
    const till = await startTill({
      stream,
      request: (response, request) =>
        isThere ? json({ documents: [], checkpoint: null })(response, request) : response.destroy(),
    });
    const untilReconnect = async (ms: number) => {
      if (stream === HOLD_BACK) {
        await till.clock.untilAwaited(45_000);
        till.clock.pass(45_000);
      }
      await till.clock.untilAwaited(ms);
    };
    till.startSync();
    await untilReconnect(1000);
    await till.syncPull(PULL);
    till.clock.pass(1000);
    await untilReconnect(2000);
    expect(till.statuses).toEqual(["connecting"]);

    isThere = false;
    till.clock.pass(2000);
    await untilReconnect(4000);
    expect(till.statuses).toEqual(["connecting", "offline NETWORK_UNAVAILABLE"]);
  },
);

test("a failure that repeats is logged once, with its reason", async () => {
  const lines = vi.spyOn(console, "log").mockImplementation(() => {});
  onTestFinished(() => lines.mockRestore());
  const till = await startTill({ stream: (response) => response.destroy() });
  till.startSync();
  for (const ms of [1000, 2000, 4000, 8000]) {
    // oxlint-disable-next-line no-await-in-loop -- one after another
    await till.clock.untilAwaited(ms);
    till.clock.pass(ms);
  }
  await till.clock.untilAwaited(16_000);
  const log = lines.mock.calls.map(String);
  expect(log.filter((line) => line.includes("will retry"))).toEqual([
    expect.stringMatching(/reason="fetch failed: \w+"/),
  ]);
  expect(log.filter((line) => line.includes("state changed"))).toHaveLength(2);
});

test.each<[string, Answer, ErrorCode]>([
  [
    "is cut off",
    (response) => response.writeHead(200, { "content-length": 99 }).write("{", () => response.destroy()),
    "NETWORK_UNAVAILABLE",
  ],
  ["is complete and no JSON", (response) => response.writeHead(200).end("<html>"), "NETWORK_UNAVAILABLE"],
  ["is a server's error page", json("<h1>Sorry</h1>", 502), "NETWORK_UNAVAILABLE"],
  [
    "is a refusal of a newer server",
    json({ ...refusal("DUPLICATE"), errors: [{ code: "NEW", message: "" }] }, 409),
    "INTERNAL_ERROR",
  ],
  ["is the server's own refusal", json(refusal("STATE_CONFLICT"), 409), "STATE_CONFLICT"],
])("a response that %s fails its request", async (_, request, code) => {
  const till = await startTill({ request });
  till.startSync();
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  expect(await failureOf(till.syncPull(PULL))).toMatchObject({ code });
});

test("20 seconds of silence fail a request", async () => {
  const clock = createTestClock();
  const netFetch: TransportOptions["netFetch"] = async (url, init) => {
    const response = await fetch(url, init);
    if (!url.endsWith("/stream")) clock.pass(20_000);
    return response;
  };
  const till = await startTill({ request: (response) => response.writeHead(200).write("{") }, { clock, netFetch });
  till.startSync();
  expect(await failureOf(till.syncPull(PULL))).toMatchObject({ code: "NETWORK_UNAVAILABLE" });
});

test("a request that finds no server reopens the stream at once", async () => {
  let isDown = true;
  const till = await startTill({
    request: (response, request) => {
      if (isDown) response.destroy();
      else json({})(response, request);
    },
  });
  till.startSync();
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  expect(await till.syncProbe()).toEqual({ reachable: false, failureCode: "NETWORK_UNAVAILABLE" });
  await eventually(() => expect(till.streams()).toBe(2));
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  expect(till.statuses).toEqual(["connecting", "online", "offline NETWORK_UNAVAILABLE", "connecting", "online"]);
  isDown = false;
});

test("a request that is always cut off reopens the stream only once in 30 seconds", async () => {
  const till = await startTill({ request: (response) => response.destroy() });
  till.startSync();
  const pullInVain = async () => {
    await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
    expect(await failureOf(till.syncPull(PULL))).toMatchObject({ code: "NETWORK_UNAVAILABLE" });
  };
  await pullInVain();
  await eventually(() => expect(till.streams()).toBe(2));
  await pullInVain();
  await pullInVain();
  expect(till.statuses).toEqual(["connecting", "online", "offline NETWORK_UNAVAILABLE", "connecting", "online"]);

  till.clock.pass(30_000);
  await pullInVain();
  await eventually(() => expect(till.streams()).toBe(3));
});

test("a probe that succeeds ends the wait for the next stream", async () => {
  let isDown = true;
  const till = await startTill({
    stream: (response, request) => (isDown ? response.destroy() : openStream(response, request)),
  });
  till.startSync();
  await eventually(() => expect(till.statuses.at(-1)).toBe("offline NETWORK_UNAVAILABLE"));
  isDown = false;
  await till.syncProbe();
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
});

test("a stop followed by a start leaves one stream, and its status is the new one's", async () => {
  const till = await startTill({});
  till.startSync();
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  till.stopSync();
  expect(till.startSync().state).toBe("connecting");
  expect(till.startSync().state).toBe("connecting");
  await eventually(() => expect(till.statuses.at(-1)).toBe("online"));
  expect(till.statuses).toEqual(["connecting", "online", "offline", "connecting", "online"]);
  expect(till.streams()).toBe(2);
});

test("an unpaired terminal says so", async () => {
  const till = await startTill(
    {},
    { resolveEndpoint: () => Promise.reject(appError("DEVICE_NOT_REGISTERED", "Pair me.")) },
  );
  till.startSync();
  await eventually(() => expect(till.statuses).toEqual(["connecting", "offline DEVICE_NOT_REGISTERED"]));
});
