/*
 * Starts a development server that terminals can pair and sync with, and hands back the means to
 * steer it from a test. An empty archive is first filled with a generated sample shop, whose
 * pepper and pairing codes are derived from country and seed. Requests then reach the archive
 * through one merged route table, while commits that matter for alerts are pushed to the open
 * streams of the stores concerned. The same control functions serve direct callers and the `/dev`
 * commands. The caller must await `close`, which stops the streams and the server before it closes
 * the archive.
 */
import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { argon2id } from "hash-wasm";
import { ulid } from "ulid";
import { alertRoutes } from "#dev/head-office/alerts.ts";
import { type Entry, openArchive, type Write } from "#dev/head-office/archive.ts";
import { changed, forDevices, pairingRoutes } from "#dev/head-office/devices.ts";
import { createFaults, type Fault, faultsSchema } from "#dev/head-office/faults.ts";
import { listen, type Routes } from "#dev/head-office/http.ts";
import { logoRecords } from "#dev/head-office/logo.ts";
import { OFFICE_ID } from "#dev/head-office/own-records.ts";
import {
  type PhoneRequest,
  phoneRequestSchema,
  printRequestFrom,
  printRequestRoutes,
} from "#dev/head-office/print-requests.ts";
import { replicationRoutes } from "#dev/head-office/replication.ts";
import { returnRoutes } from "#dev/head-office/returns.ts";
import { stockRoutes } from "#dev/head-office/stock.ts";
import { createStreams } from "#dev/head-office/streams.ts";
import { createUpdateFeed, newReleaseKey, publicKeyOf, type Release, releaseSchema } from "#dev/head-office/updates.ts";
import { buildShop, type ShopOptions } from "#dev/shop/build-shop.ts";
import type { ShopSize } from "#dev/shop/sizes.ts";
import { createPasswords } from "#main/auth/passwords.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { COLLECTION_NAMES, SYNC_HEARTBEAT_MS } from "#shared/constants/collections.ts";
import { COMPANION_PRINT_MODES, type CompanionPrintMode } from "#shared/constants/companion.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { PRODUCT_OF_COUNTRY } from "#shared/constants/editions.ts";
import { isDesignerRole } from "#shared/constants/roles.ts";
import { z } from "#shared/inputs/zod.ts";
import { PAIRING_CODE_ALPHABET, PAIRING_CODE_LENGTH, PAIRING_CODE_PRODUCT_PREFIX } from "#shared/utils/codes.ts";

/** The password of every user in the sample shops. */
export const STAFF_PASSWORD = "1234";

export interface HeadOfficeOptions {
  /** 0 picks a free port. */
  readonly port?: number;
  /** The file that keeps the data. If it has any, the shop options are ignored. Without it, data stays in memory. */
  readonly dataFile?: string;
  /**
   * Deletes `dataFile` before opening, so that the sample shop is built anew. Without a `dataFile`
   * it has no effect.
   */
  readonly isFresh?: boolean;
  /**
   * Selects the prefix of the pairing codes and, with the seed, determines the pepper and the
   * codes.
   */
  readonly country?: CountryCode;
  readonly size?: ShopSize;
  readonly seed?: number;
  /** When the history of the sample shop ends; now when absent. */
  readonly now?: number;
  /**
   * The faults in force from the start; `setFaults` replaces them later.
   */
  readonly faults?: readonly Fault[];
  readonly heartbeatMs?: number;
}

export type HeadOffice = Awaited<ReturnType<typeof startHeadOffice>>;

export async function startHeadOffice(options: HeadOfficeOptions = {}) {
  const { port = 0, dataFile, isFresh = false, country = "IR", size = "small", seed = 1, now = Date.now() } = options;
  // Must come before `openArchive`. With `force`, a file that does not exist yet is no error.
  if (dataFile !== undefined && isFresh) rmSync(dataFile, { force: true });
  const archive = openArchive(dataFile);
  if (archive.isEmpty) archive.commit(await openingRecords({ country, size, seed, now }));
  // Read once and kept for the whole run: the update feed, the public key and `setPrintMode` all
  // use this copy.
  const office = archive.get("office", OFFICE_ID);
  if (!office) throw new Error(`${dataFile} was not written by this program. Start with --fresh.`);

  // One fault set is shared by the streams, the replication routes and the listener, so a change
  // through `setFaults` reaches all three.
  const faults = createFaults(options.faults ?? []);
  const streams = createStreams(faults, options.heartbeatMs ?? SYNC_HEARTBEAT_MS);
  const updates = createUpdateFeed(office.releaseKey);
  const newId = (): string => ulid();
  const refusals: string[] = [];

  /** Everything that a test or a developer does from outside. Each is also a command: `POST /dev/<name>`. */
  const controls = {
    setFaults(next: readonly Fault[]): void {
      faults.set(next);
      // Setting the faults does not touch streams that are already open, so they are cut here.
      if (next.some(({ kind }) => kind === "gone")) streams.drop("cut");
    },
    dropStreams: (how: "end" | "cut" = "cut"): void => streams.drop(how),
    setDeviceStatus(deviceCode: string, status: Device["status"]): void {
      // If several devices share a code, the last one in the archive's order is changed.
      const device = archive.all("devices").findLast((one) => one.deviceCode === deviceCode);
      if (!device) throw new Error(`There is no terminal ${deviceCode}.`);
      archive.commit([["devices", changed(device, { status })]]);
      // Dropped after the commit, so that a terminal reconnecting at once finds its new status
      // stored. Matching by id spares another device with the same code.
      if (status === "revoked") streams.drop("end", ({ id }) => id === device.id);
    },
    // Without a `storeId` the first store gets the request. The record is committed before the
    // event goes out, so that it is there when a terminal reacts.
    requestPrint(request: PhoneRequest, storeId = archive.all("stores")[0]?.id ?? ""): string {
      const record = printRequestFrom(request, storeId, newId());
      archive.commit([["print_requests", record]]);
      streams.send({ type: "print" }, (device) => device.storeId === storeId);
      return record.id;
    },
    setPrintMode: (printMode: CompanionPrintMode): void => archive.commit([["office", { ...office, printMode }]]),
    publishUpdate: (release: Release): void => updates.publish(release),
  };

  // Bodies are parsed before a control runs, so a malformed one throws without changing anything.
  // `POST /dev/faults` with no body sets an empty list. `drop-streams` uses the default `cut` and
  // `print` the first store; other choices need a direct call.
  const commands: Routes = {
    "POST /dev/faults": ({ body }) => controls.setFaults(faultsSchema.parse(body ?? [])),
    "GET /dev/faults": () => faults.list(),
    "POST /dev/drop-streams": () => controls.dropStreams(),
    "POST /dev/device": ({ body }) => {
      const { deviceCode, status } = deviceStatusSchema.parse(body);
      controls.setDeviceStatus(deviceCode, status);
    },
    "POST /dev/print": ({ body }) => ({ id: controls.requestPrint(phoneRequestSchema.parse(body)) }),
    "POST /dev/print-mode": ({ body }) => controls.setPrintMode(z.enum(COMPANION_PRINT_MODES).parse(body)),
    "POST /dev/update": ({ body }) => controls.publishUpdate(releaseSchema.parse(body)),
  };
  // Pairing stays outside `forDevices` because a terminal has no token until it is paired. On
  // equal keys the later spread wins.
  const routes: Routes = {
    ...pairingRoutes(archive, newId),
    ...forDevices(archive, {
      ...replicationRoutes(archive, streams, faults, (description) => refusals.push(description)),
      ...printRequestRoutes(archive),
      ...stockRoutes(archive),
      ...alertRoutes(archive),
      ...returnRoutes(archive, newId),
    }),
    ...updates.routes,
    ...commands,
  };
  // Registered after the opening records are committed, so the sample history sends no alerts, and
  // before listening, so no pushed document is missed. The set merges stores: three discounted
  // orders of one store, committed together, send one event to each of its terminals.
  archive.onCommit((entries) => {
    const storeIds = new Set(entries.filter(raisesAlert).map(({ document }) => document["storeId"]));
    if (storeIds.size > 0) streams.send({ type: "alerts" }, (device) => storeIds.has(device.storeId));
  });
  const { server, origin } = await listen(routes, port, faults);

  // `pairingCodes` and `signIns` are computed once, here, and do not follow later commits.
  // `refusals` is the live array and keeps growing.
  return {
    origin,
    updateFeedUrl: `${origin}/updates/`,
    updatePublicKey: publicKeyOf(office.releaseKey),
    archive,
    /** Why pushed documents were refused, oldest first. Refusals caused by an injected fault are not listed. */
    refusals: refusals as readonly string[],
    ...controls,
    pairingCodes: archive
      .all("pairing_codes")
      .map(({ id: code, storeId }) => ({ code, storeName: archive.get("stores", storeId)?.name ?? "" })),
    signIns: archive.all("user_credentials").flatMap(({ userId, version }) => {
      // A credential without a user is left out. Version 1 is what `openingRecords` writes with
      // the hash of `STAFF_PASSWORD`; for any other version the password is not known here, hence
      // undefined.
      const user = archive.get("users", userId);
      // Artisans have a password too, but only to clock in.
      return user && !isDesignerRole(user.role)
        ? [{ ...user, password: version === 1 ? STAFF_PASSWORD : undefined }]
        : [];
    }),
    // `server.close` is called first, to refuse new connections, but it finishes only when the
    // existing ones are gone. They are therefore closed before the await, which could otherwise
    // hang. The archive goes last because requests use it.
    async close(): Promise<void> {
      streams.close();
      streams.drop("cut");
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
      archive.close();
    },
  };
}

/**
 * Tests presence, not value, so a discount of 0 or null counts too. An order that has a discount
 * raises the alert again each time it is committed.
 */
const raisesAlert = ({ table, document }: Entry): boolean =>
  table === "day_closings" ||
  (table === "payments" && document["cancelledAt"] !== undefined) ||
  (table === "orders" && document["discount"] !== undefined);

const deviceStatusSchema = z.object({ deviceCode: z.string(), status: z.enum(["active", "revoked"]) });

/** The sample shop, with its credentials and pairing codes. */
async function openingRecords(options: ShopOptions): Promise<Write[]> {
  const { country, seed } = options;
  const shop = buildShop(options);
  // Derived, so that a till that was paired before `--fresh` can still check its passwords.
  const secret = (purpose: string) => createHash("sha256").update(`${purpose} ${country} ${seed}`).digest();
  const pepper = secret("pepper").toString("hex");
  // Hashed once and shared by all users, since password and pepper are the same for each.
  const passwordHash = await hashOf(STAFF_PASSWORD, pepper);
  const codes = shop.stores.map(({ id: storeId }, index): Write => {
    // The index gives each store its own digest: for country IR and seed 1 the first store hashes
    // `pairing code 0 IR 1`. `& 31` keeps the low five bits, so byte 200 picks symbol 8, and the
    // alphabet needs at least 32 symbols. The prefix counts towards the length at which the code
    // is cut.
    const symbols = [...secret(`pairing code ${index}`)].map((byte) => PAIRING_CODE_ALPHABET[byte & 31]).join("");
    const code = PAIRING_CODE_PRODUCT_PREFIX[PRODUCT_OF_COUNTRY[country]] + symbols;
    return ["pairing_codes", { id: code.slice(0, PAIRING_CODE_LENGTH), storeId }];
  });
  // Unlike the pepper, the release key is not derived from the seed.
  return [
    ["office", { id: OFFICE_ID, pepper, releaseKey: newReleaseKey(), printMode: "auto" }],
    ...codes,
    ...COLLECTION_NAMES.flatMap((name) => shop[name].map((document) => [name, document] as unknown as Write)),
    ...shop.brands.flatMap(logoRecords),
    ...shop.users.map(({ id: userId, brandId = "", createdAt }): Write => {
      const hash = { userId, passwordHash, algorithm: "argon2id", passwordUpdatedAt: createdAt } as const;
      // `signIns` relies on version 1 to recognise a credential that still has the sample
      // password.
      const base = { id: ulid(), createdAt, updatedAt: createdAt, version: 1, deletedAt: "", brandId };
      return ["user_credentials", { ...base, ...hash }];
    }),
  ];
}

/**
 * Keyed by pepper alone, which is enough while `STAFF_PASSWORD` is the only password hashed here.
 * It holds promises, not results, so offices starting at the same time share one computation.
 */
const hashes = new Map<string, Promise<string>>();

/** Uses the till's own hashing, which is deliberately slow. Cached, for tests that start many offices with one seed. */
function hashOf(password: string, pepper: string): Promise<string> {
  const passwords = createPasswords({
    argon2: (input) => argon2id({ ...input, outputType: "binary" }),
    getBrandPepper: () => Promise.resolve(pepper),
  });
  const hash = hashes.get(pepper) ?? passwords.hashPassword(password);
  hashes.set(pepper, hash);
  return hash;
}
