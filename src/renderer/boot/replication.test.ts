import { afterEach, beforeEach, expect, test } from "vitest";
import { appError } from "#shared/errors.ts";
import { bindReplication, requestFullResync, requestStartReplication } from "#ui/boot/replication.ts";
import { stopReplication } from "#ui/db/replication/replication.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const HOST: HostAnswers = {
  "sync:start": () => ({ state: "connecting", since: new Date().toISOString() }),
  "sync:stop": () => {},
  "sync:pull": () => ({ documents: [], checkpoint: null }),
};

let unbind = () => {};
beforeEach(async () => {
  unbind = bindReplication({ database: await openTillDatabase(new MemoryPort()), brandId: "b", storeId: "s" });
});
afterEach(async () => {
  unbind();
  await stopReplication();
});

test("says that replication started only when it did, and else why not", async () => {
  const refusal = appError("PROVIDER_NOT_CONFIGURED", "No sync origin is configured.");
  standInForHost({ ...HOST, "sync:start": () => Promise.reject(refusal) });
  expect(await requestStartReplication()).toEqual({ outcome: "failed", code: "PROVIDER_NOT_CONFIGURED" });
  await stopReplication();
  standInForHost(HOST);
  expect(await requestStartReplication()).toEqual({ outcome: "started" });
});

test("an unpaired terminal has nothing to start", async () => {
  unbind();
  expect(await requestStartReplication()).toEqual({ outcome: "unavailable" });
  expect(await requestFullResync()).toBe("unavailable");
});
