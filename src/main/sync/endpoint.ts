import type { Endpoints } from "#main/config/endpoints.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import { requireIdentity } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { APP_VERSION_HEADER } from "#shared/constants/collections.ts";

/** Head office's address for this terminal, and the credentials sent with every call. */
export interface Endpoint {
  readonly origin: string;
  readonly headers: Readonly<Record<string, string>>;
}

interface EndpointOptions {
  readonly record: Pick<TerminalRecord, "readTerminalConfig">;
  readonly secrets: Pick<Secrets, "getDeviceToken">;
  readonly endpoints: Endpoints;
  readonly appVersion: string;
}

/** Read again for every call: pairing changes all of it. */
export async function resolveEndpoint(options: EndpointOptions): Promise<Endpoint> {
  const { countryCode } = requireIdentity(await options.record.readTerminalConfig());
  const origin = options.endpoints.syncOriginFor(countryCode);
  const token = await options.secrets.getDeviceToken();
  return { origin, headers: { authorization: `Bearer ${token}`, [APP_VERSION_HEADER]: options.appVersion } };
}
