import type { BuildMode } from "#main/dev/build-mode.ts";
import { logger } from "#main/log/logger.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { PRODUCT_OF_COUNTRY, type SoftwareProduct } from "#shared/constants/editions.ts";
import { appError } from "#shared/errors.ts";

interface ProductEndpoints {
  /** Scheme, host and port of the head-office server. */
  readonly syncOrigin?: string;
  /** Where administrators reach head office in a browser. */
  readonly dashboardOrigin?: string;
  /** Ends in "/". */
  readonly updateFeedUrl?: string;
}

/** Each edition's server addresses. These are placeholders under reserved domains until a release sets them. */
const PRODUCT_ENDPOINTS: Readonly<Record<SoftwareProduct, ProductEndpoints>> = {
  korvanest: {
    syncOrigin: "https://sync.korvanest.example",
    dashboardOrigin: "https://dashboard.korvanest.example",
    updateFeedUrl: "https://updates.korvanest.example/till/",
  },
  virno: {
    syncOrigin: "https://sync.virno.example",
    dashboardOrigin: "https://dashboard.virno.example",
    updateFeedUrl: "https://updates.virno.example/till/",
  },
};

export interface Endpoints {
  syncOriginFor(country: CountryCode): string;
  updateFeedUrlFor(country: CountryCode): string;
  /** Returns `undefined` if there is none; the till works without it. */
  dashboardOriginFor(country: CountryCode): string | undefined;
  /** The origins of all editions, whichever this build is, followed by the development origin if one is set. */
  allSyncOrigins(): readonly string[];
}

export function createEndpoints(mode: BuildMode, products = PRODUCT_ENDPOINTS): Endpoints {
  const endpointOf = (country: CountryCode, field: keyof ProductEndpoints, provider: string, consequence: string) => {
    const value = products[PRODUCT_OF_COUNTRY[country]][field];
    if (value) return value;
    const what = provider === "sync" ? "sync origin" : "update feed";
    throw appError(
      "PROVIDER_NOT_CONFIGURED",
      `No ${what} is configured for ${country}. Set ENDPOINTS.${country}.${field} in src/main/config/endpoints — ${consequence} cannot run without it.`,
      { provider },
    );
  };
  return {
    syncOriginFor: (country) => devOriginOverride(mode) ?? endpointOf(country, "syncOrigin", "sync", "replication"),
    updateFeedUrlFor: (country) => endpointOf(country, "updateFeedUrl", "update", "auto-update"),
    dashboardOriginFor: (country) =>
      mode.devVariable("KORVANEST_DEV_DASHBOARD_ORIGIN")?.trim() ||
      products[PRODUCT_OF_COUNTRY[country]].dashboardOrigin,
    allSyncOrigins: () =>
      [...Object.values(products).map((product) => product.syncOrigin), devOriginOverride(mode)].filter(
        (origin) => origin !== undefined && origin !== null,
      ),
  };
}

function devOriginOverride(mode: BuildMode): string | null {
  const origin = mode.devVariable("KORVANEST_DEV_SERVER_ORIGIN")?.trim();
  if (!origin) return null;
  logger.warn("config", "\u26a0\ufe0f USING A DEVELOPMENT SERVER ORIGIN", { origin });
  return origin;
}
