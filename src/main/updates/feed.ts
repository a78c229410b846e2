import type { Endpoints } from "#main/config/endpoints.ts";
import { requireIdentity } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { appError } from "#shared/errors.ts";

/** Returns the address of this edition's update feed, or throws the reason why there is none. */
export async function resolveFeed(
  record: Pick<TerminalRecord, "readTerminalConfig">,
  endpoints: Endpoints,
  publicKeySpkiBase64: string,
): Promise<string> {
  const { countryCode } = requireIdentity(await record.readTerminalConfig());
  const feedUrl = endpoints.updateFeedUrlFor(countryCode);
  if (publicKeySpkiBase64) return feedUrl;
  throw appError("PROVIDER_NOT_CONFIGURED", "This build holds no release key, so it could verify no update.", {
    provider: "update",
  });
}
