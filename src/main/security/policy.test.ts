/*
 * The first two cases build a mode, derive the endpoints from it and feed both into the policy, so
 * they pin how the three fit together for an installed till and for one with a development server.
 * The same modes are then checked against the list of trusted origins. The last case covers
 * products that have no address configured.
 */
import { expect, test } from "vitest";
import { createEndpoints } from "#main/config/endpoints.ts";
import type { BuildMode } from "#main/dev/build-mode.ts";
import { buildModeOf } from "#main/dev/build-mode.ts";
import { trustedOrigins } from "#main/security/origins.ts";
import { contentSecurityPolicy } from "#main/security/policy.ts";
import type { Shell } from "#main/shell/shell.ts";

/**
 * Two different origins make visible which product serves an edition: `PK` resolves to the one
 * under `virno`.
 */
const PRODUCTS = { korvanest: { syncOrigin: "https://a.example" }, virno: { syncOrigin: "https://b.example" } };
/**
 * The spaces around the address are deliberate, since the expectations below hold it without them.
 * The setting is present in both modes, which lets the installed case prove that it is ignored
 * there.
 */
const modeOf = (isPackaged: boolean, devServerUrl?: string): BuildMode =>
  buildModeOf({ app: { isPackaged } } as Shell, devServerUrl, {
    KORVANEST_DEV_SERVER_ORIGIN: " http://localhost:4100 ",
  });

test("an installed till sends exactly this policy and ignores every development setting", () => {
  const mode = modeOf(true, "http://localhost:5173/");
  const endpoints = createEndpoints(mode, PRODUCTS);
  expect(contentSecurityPolicy(endpoints.allSyncOrigins(), mode.devServerUrl)).toBe(
    "default-src 'none'; img-src 'self' data: blob: app://library; font-src 'self' data:; object-src 'none'; " +
      "frame-src 'none'; worker-src 'self'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'; " +
      "script-src 'self'; style-src 'self' 'unsafe-inline'; connect-src 'self' https://a.example https://b.example",
  );
  expect(endpoints.syncOriginFor("PK")).toBe("https://b.example");
  expect(trustedOrigins(mode)).toEqual(["app://-"]);
});

test("with a development server, the policy also allows its scripts and connections", () => {
  const mode = modeOf(false, "https://localhost:5173/");
  const endpoints = createEndpoints(mode, PRODUCTS);
  const policy = contentSecurityPolicy(endpoints.allSyncOrigins(), mode.devServerUrl);
  expect(policy).toContain("script-src 'self' 'unsafe-inline' 'unsafe-eval'");
  // The `$` ties the match to the end of the policy, so `connect-src` must stay the last directive
  // and the development sync origin its last entry.
  expect(policy).toMatch(
    /connect-src 'self' https:\/\/localhost:5173 wss:\/\/localhost:5173 https:\/\/a.example https:\/\/b.example http:\/\/localhost:4100$/,
  );
  expect(endpoints.syncOriginFor("IR")).toBe("http://localhost:4100");
  expect(trustedOrigins(mode)).toEqual(["app://-", "https://localhost:5173"]);
});

test("an edition without an address says which setting is missing", () => {
  const endpoints = createEndpoints(buildModeOf({ app: { isPackaged: true } } as Shell, undefined, {}), {
    korvanest: {},
    virno: {},
  });
  expect(() => endpoints.syncOriginFor("IR")).toThrow(/Set ENDPOINTS\.IR\.syncOrigin/);
  expect(() => endpoints.updateFeedUrlFor("US")).toThrow(/Set ENDPOINTS\.US\.updateFeedUrl/);
});
