/*
 * Starts the till's application in a page, set up from the query string. The steps depend on their
 * order: the options are read, the database is filled and closed, the answers of the host are
 * registered, and then the application is imported. The same ids go into the database, the
 * terminal and the session, so the records belong to the till and the user that the application is
 * told about.
 */
import "#shared/load.ts";
import type { SessionInfo, TerminalInfo } from "#bridge/contract.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import type { UserRole } from "#shared/constants/roles.ts";
import { appError } from "#shared/errors.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { issueNumbers } from "#ui/db/testing/till.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { seedCustomers } from "./customers.ts";

/*
 * The till's own application with everything outside it replaced: the host answers from here, head office is out of reach,
 * and the database is filled before the application opens it. `till.html?lang=ur&role=cashier&country=IR&customers=30000`
 */
const wanted = new URLSearchParams(location.search);
const language = (wanted.get("lang") ?? "fa") as LanguageCode;
const countryCode = (wanted.get("country") ?? "IR") as CountryCode;
const role = (wanted.get("role") ?? "store_manager") as UserRole;

const [brandId, storeId, deviceId, deviceCode, userId] = ["brand", "store", "device", "T1", "maryam"];
const name = { fa: "مریم توکلی", ur: "مریم طاہر", en: "Maryam Tavakoli" }[language];
const now = new Date().toISOString();

// `fill` is hoisted and could be called earlier, but it reads the constants above, which would
// throw before they are initialised.
await fill();

const terminal: TerminalInfo = {
  fingerprint: "0A1B2C3D",
  source: "hardware",
  deviceCode,
  brandId,
  storeId,
  deviceId,
  provisioned: true,
  secretsAvailable: true,
  configPath: "",
  printingHalted: false,
  diskEncryption: "on",
  serverContact: { contact: { exempt: false, lastServerContactAt: now } },
};
const session: SessionInfo = {
  user: { userId, brandId, storeIds: [storeId], role, name, username: "maryam" },
  signedInAt: now,
  activeStoreId: storeId,
  mustChangePassword: false,
};
/**
 * Throws an application error with a network code, so a pull or push fails as a lost connection
 * and not as a missing answer.
 */
const unreachable = () => {
  throw appError("NETWORK_UNAVAILABLE", "Head office is out of reach.");
};
const { logged } = standInForHost({
  ...issueNumbers(),
  "app:get-info": () => ({ version: "1.0.0", platform: "linux", shellVersion: "1", isPackaged: true, logPath: "" }),
  "terminal:get-info": () => terminal,
  "auth:get-session": () => session,
  "auth:confirm-session": () => session,
  "sync:start": () => ({ state: "offline", since: now }),
  "sync:stop": () => {},
  "sync:pull": unreachable,
  "sync:push": unreachable,
});
Object.assign(globalThis, { logged });

// Has to be a dynamic import: a static one would be hoisted and run the application before the
// database and the host are ready.
await import("#ui/main.tsx");

async function fill(): Promise<void> {
  const database = await openTillDatabase(new IndexedDbPort(DATABASE_NAME));
  const calendarSystem = countryCode === "IR" ? "jalali" : "gregorian";
  const brand = { id: brandId, name: "Korvan", countryCode, calendarSystem, defaultLanguageCode: language } as const;
  await database.brands.restore([documentFor("brands", { ...brand, deletedAt: "", crmEnabled: true })]);
  await database.stores.restore([
    documentFor("stores", { id: storeId, brandId, deletedAt: "", name: "ولیعصر", status: "active" }),
  ]);
  await database.devices.restore([
    documentFor("devices", {
      id: deviceId,
      brandId,
      storeId,
      deviceCode,
      status: "active",
      lastIssuedCustomerNumber: 0,
    }),
  ]);
  const person = { id: userId, brandId, storeIds: [storeId], role, name, active: true, languageCode: language };
  await database.users.restore([documentFor("users", { ...person, deletedAt: "" })]);
  // Without the parameter the count is 0.
  await seedCustomers(database, { brandId, countryCode, count: Number(wanted.get("customers") ?? 0) });
  // This connection was for filling alone; the application opens its own.
  database.close();
}
