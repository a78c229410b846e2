/*
 * Mounts routes in a memory router under hand-made boot and session contexts, and checks where an
 * address ends up and what the page says. Most checks go through `visit`, which turns a small
 * `Visit` into those contexts and renders either the whole `AppRoutes` or a page given by the
 * test. It reads the module's `database`, which is opened anew with one brand before each test, so
 * it can't be called outside a test. The highlighting of navigation entries is checked on
 * `activeNavItem` directly, without rendering.
 */
import { act } from "react";
import { createMemoryRouter, Route, RouterProvider, Routes, useLocation } from "react-router";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { SessionInfo, TerminalInfo } from "#bridge/contract.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { appError } from "#shared/errors.ts";
import { BootContext, type BootValue } from "#ui/boot/boot-value.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { AppRoutes } from "#ui/routes/AppRoutes.tsx";
import { activeNavItem } from "#ui/routes/navigation.ts";
import { RequireRoute } from "#ui/routes/RequireRoute.tsx";
import { type AppRoute, ROUTES } from "#ui/routes/route-table.ts";
import { screen } from "#ui/routes/screen-loading.ts";
// Compiled here, so that no test waits for it.
import "#ui/routes/ShellRoutes.tsx";
import { ScreenErrorBoundary } from "#ui/routes/ScreenErrorBoundary.tsx";
import { SessionContext, type SessionValue } from "#ui/session/session-value.ts";
import { BUILD_LANGUAGE, LanguageProvider } from "#ui/strings/language.tsx";
import { stringsFor } from "#ui/strings/string-table.ts";
import { standInForHost } from "#ui/testing/host.ts";

const strings = stringsFor(BUILD_LANGUAGE);
let database: TillDatabase;
// Runs once the module is evaluated, so it may use `brand`, although that is declared further
// down.
beforeEach(async () => {
  standInForHost({});
  database = await openTillDatabase(new MemoryPort());
  await database.brands.insert(brand);
});
afterEach(() => database.remove());

/**
 * The id must equal the `brandId` that `visit` gives the terminal. With the inventory off, a route
 * with `brandHas: "inventory"` is closed, which the case of the returns route relies on.
 */
const brand = documentFor("brands", {
  id: "b",
  deletedAt: "",
  inventoryEnabled: false,
  enabledBusinessLines: ["mens"],
});
const person = documentFor("users", { id: "u", name: "Ali" });

/**
 * Nothing here calls for a redirect: a store is chosen and no password change is due. A test's own
 * `session` replaces this object and isn't merged with it, so `{ mustChangePassword: false }`
 * means that no store is chosen.
 */
const SIGNED_IN = { activeStoreId: "s", mustChangePassword: false };

interface Visit {
  readonly isPaired?: boolean;
  readonly status?: SessionValue["status"];
  readonly session?: Partial<SessionInfo>;
  /**
   * The capabilities held. Left out, the person has none, and `can` answers false to everything.
   */
  readonly may?: readonly Capability[];
}

/** Navigates to a path, and returns the final path and the rendered text. */
async function visit(
  address: string,
  { isPaired = true, status = "signed-in", session = SIGNED_IN, may = [] }: Visit,
  page = <AppRoutes />,
) {
  // Any status but "signed-in" leaves the user null, and with it the session, and authorization
  // isn't ready.
  const user = status === "signed-in" ? person : null;
  const terminal = isPaired ? { provisioned: true, brandId: "b", storeId: "s" } : { provisioned: false };
  const value: Partial<SessionValue> = {
    status,
    session: user && ({ user: { userId: "u", name: "Ali" }, ...session } as SessionInfo),
    user,
    authorizationReady: user !== null,
    can: (capability) => may.includes(capability),
  };
  // Written again at each render of `Address`, so after a chain of redirects it holds the last
  // location.
  let pathname = "";
  function Address() {
    ({ pathname } = useLocation());
    return null;
  }
  const element = (
    <>
      <Address />
      {page}
    </>
  );
  // One catch-all route keeps `Address` and the page mounted through redirects. The page does its
  // own matching inside it.
  const router = createMemoryRouter([{ path: "*", element }], { initialEntries: [address] });
  const { container } = renderComponent(
    <LanguageProvider>
      <BootContext value={{ database, terminal: terminal as TerminalInfo, appInfo: { isPackaged: true } } as BootValue}>
        <SessionContext value={value as SessionValue}>
          <RouterProvider router={router} />
        </SessionContext>
      </BootContext>
    </LanguageProvider>,
  );
  // Waits for the database reads and the lazy screens.
  await act(() => new Promise((done) => setTimeout(done, 20)));
  return { container, pathname };
}

// Each row has a description, the address opened, the visit and the path it should end at. While a
// session is being restored the address must stay, or a reload would lose the person's place. The
// row with the password has no store either, so it also shows that the password comes before the
// choice of a store.
test.each<readonly [string, string, Visit, string]>([
  ["an unpaired terminal", "/customers", { isPaired: false }, "/not-paired"],
  ["nobody signed in", "/customers", { status: "signed-out" }, "/sign-in"],
  ["a session that is still looked for", "/customers", { status: "restoring" }, "/customers"],
  ["somebody signed in", "/sign-in", {}, "/"],
  ["a password that must change", "/select-store", { session: { mustChangePassword: true } }, "/change-password"],
  ["no store chosen", "/", { session: { mustChangePassword: false } }, "/select-store"],
  ["an address that doesn't exist", "/nowhere", {}, "/"],
])("with %s, %s leads to the right route", async (_what, address, state, expected) => {
  expect(await visit(address, state)).toMatchObject({ pathname: expected });
});

// The capabilities within a group are alternatives, and the groups are all required. `garments`
// has one group of two, so the refusal names both, and `work.assign` alone opens it. `customerNew`
// has two groups: holding only `customer.create` fails the first, so `customer.view` is named.
// `returns` has its capability but not the brand's inventory, so it redirects to "/", which
// renders "elsewhere".
test.each<readonly [string, AppRoute, readonly Capability[], string]>([
  ["names what would open it", ROUTES.garments, [], "order.update / work.assign"],
  ["opens to either capability", ROUTES.garments, ["work.assign"], "The screen"],
  ["asks for the outer capability first", ROUTES.customerNew, ["customer.create"], "customer.view"],
  ["isn't there without the goods it is about", ROUTES.returns, ["inventory.return"], "elsewhere"],
])("a route of the shell %s", async (_what, route, may, expected) => {
  const page = (
    <Routes>
      <Route path={route.path} element={<RequireRoute route={route}>The screen</RequireRoute>} />
      <Route path="/" element="elsewhere" />
    </Routes>
  );
  // The route's pattern serves as the address, which works because none of these routes has
  // parameters.
  expect((await visit(route.path, { may }, page)).container.textContent).toContain(expected);
});

// The other order capabilities are granted, so that only the missing `order.view` can be the cause
// of the refusal.
test("without the right to see orders, their screens and the finder are closed", async () => {
  const finder = "[aria-keyshortcuts^=F2]";
  for (const address of ["/orders", "/orders/01ABC", "/orders/01ABC/edit"]) {
    // oxlint-disable-next-line no-await-in-loop -- one page at a time
    const { container } = await visit(address, { may: ["order.update", "order.create"] });
    expect(container.textContent).toContain("order.view");
    expect(container.textContent).toContain(strings.notAllowedTitle);
    expect(container.querySelector(finder)).toBeNull();
  }
  // The counter-check: with the capability the selector does find the finder, so the nulls above
  // mean something.
  expect((await visit("/", { may: ["order.view"] })).container.querySelector(finder)).not.toBeNull();
});

// The nearest entry wins: "/settings/sync" has its own and isn't credited to "/settings", while
// the edit page of an order has none and falls back to "/orders". Nothing above "/alerts" is
// highlighted, not even home.
test.each([
  ["/orders/new", "/orders/new"],
  ["/orders/01ABC/edit", "/orders"],
  ["/settings/sync", "/settings/sync"],
  ["/alerts", undefined],
])("at %s the navigation entry of %s is highlighted", (pathname, path) => {
  // Routes without an entry are dropped, as the navigation doesn't list them.
  const entries = Object.values<AppRoute>(ROUTES).flatMap(({ path, entry }) => (entry ? [{ path, ...entry }] : []));
  expect(activeNavItem(pathname, entries)?.path).toBe(path);
});

describe("a screen that fails", () => {
  // The rejected import reaches the boundary as a `ScreenChunkError`. `lazy` keeps a rejection, so
  // rendering this screen again fails again.
  const Unreadable = screen("orders", () => Promise.reject(new Error("404")));

  test.each([
    ["The disk is gone.", strings.screenFailedDetail],
    ["ENOSPC: no space left on device, write", strings.errorDiskFull],
  ])("says why, and can be tried again: %s", async (message, detail) => {
    // Changed from outside React, so it takes effect only when the button makes the boundary
    // render its children again.
    let isBroken = true;
    const Screen = () => {
      if (isBroken) throw appError("STORAGE_UNAVAILABLE", message);
      return "Well again";
    };
    const { container } = await visit(
      "/",
      {},
      <ScreenErrorBoundary inline>
        <Screen />
      </ScreenErrorBoundary>,
    );
    // `textContent` joins elements without a space, hence the code right after the detail. Both
    // rows throw the same code, so it is the message that selects the text about the full disk.
    expect(container.textContent).toContain(`${detail}STORAGE_UNAVAILABLE`);
    isBroken = false;
    act(() => container.querySelector("button")?.click());
    expect(container.textContent).toBe("Well again");
  });

  test("leads home when its chunk cannot be loaded, because a retry would not help", async () => {
    const { container } = await visit(
      "/orders",
      {},
      <ScreenErrorBoundary inline>
        <Unreadable />
      </ScreenErrorBoundary>,
    );
    expect(container.querySelector("a")?.getAttribute("href")).toBe("/");
    expect(container.querySelector("button")).toBeNull();
  });

  test("loads the page afresh when it is the shell or the clock that cannot be loaded", async () => {
    // Replaced so that the click doesn't navigate the test's own page.
    const loadPage = vi.spyOn(location, "assign").mockImplementation(() => {});
    const { container } = await visit(
      "/clock",
      {},
      <ScreenErrorBoundary>
        <Unreadable />
      </ScreenErrorBoundary>,
    );
    act(() => container.querySelector("button")?.click());
    // Compares the whole list of calls, so a second navigation would fail too.
    expect(loadPage.mock.calls).toEqual([["/"]]);
  });
});
