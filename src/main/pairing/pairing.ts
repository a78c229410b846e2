/*
 * Redeems a typed pairing code over HTTP and stores the identity and secrets that come back.
 * Redemptions pass through a queue; each checks the code, the stored config and the encryption
 * before the request is sent, so a local problem cannot spend the code. The answer is then checked
 * in three steps: a refusal, a reply that is not head office's, and an incomplete or mismatched
 * one. Nothing is stored until all of these pass. One record call then takes the identity together
 * with what the secrets store returned, and the cached status is invalidated last.
 */
import type { Endpoints } from "#main/config/endpoints.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { fetchWhole, type Net, type WholeAnswer } from "#main/net/fetch.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import type { TerminalConfig, TerminalIdentity } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import type { ServerContactNote } from "#main/terminal/server-contact.ts";
import { BUILD_PRODUCT, PRODUCT_NAME } from "#shared/constants/build.ts";
import { APP_VERSION_HEADER } from "#shared/constants/collections.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import {
  HOME_COUNTRY_OF_PRODUCT,
  PRODUCT_IDENTITIES,
  PRODUCT_OF_COUNTRY,
  SOFTWARE_PRODUCTS,
  type SoftwareProduct,
} from "#shared/constants/editions.ts";
import { appError, type AppError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { isPairingCodeShape, normalizePairingCode, PAIRING_CODE_PRODUCT_PREFIX } from "#shared/utils/codes.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { isRecord, parseJson } from "#shared/utils/unknown-values.ts";

const PAIRING_TIMEOUT_MS = 20_000;

/** Missing fields are reported in this order. */
const ANSWER_FIELDS = ["deviceId", "brandId", "storeId", "deviceCode", "countryCode", "pepper", "deviceToken"] as const;
/**
 * Derived from ANSWER_FIELDS, so a name added there is both typed here and required at run time.
 */
type PairingAnswer = Readonly<Record<(typeof ANSWER_FIELDS)[number], string>>;

/**
 * Extends Net because the whole options object is handed to fetchWhole.
 */
interface PairingOptions extends Net {
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "recordProvisioning">;
  readonly secrets: Pick<
    Secrets,
    "assertEncryptionIsProtected" | "getDeviceToken" | "storeBrandPepper" | "storeDeviceToken"
  >;
  readonly endpoints: Pick<Endpoints, "syncOriginFor">;
  readonly appVersion: string;
  readonly invalidateTerminalStatus: () => void;
  readonly noteServerContact: ServerContactNote;
}

export type Pairing = ReturnType<typeof createPairing>;

/** Registers this terminal with a brand, a branch and a device document, by a code that a person types. */
export function createPairing(options: PairingOptions) {
  const { record, secrets, endpoints, appVersion, invalidateTerminalStatus, noteServerContact } = options;
  // Queued, so that the stored identity and secrets always come from the same response.
  const inTurn = createQueue();

  async function redeem(typed: string): Promise<TerminalIdentity> {
    const code = normalizePairingCode(typed);
    // Throws for a mistyped code or one of another product, before the config is read or the
    // network is used.
    const product = productOfThisBuild(code);
    // The server is chosen by the code's product, not by anything stored on this terminal.
    const country = HOME_COUNTRY_OF_PRODUCT[product];
    const config = await record.readTerminalConfig();
    if (!config) {
      throw appError(
        "INTERNAL_ERROR",
        "This terminal has no local identity yet, so it cannot be paired. Restart the application.",
      );
    }
    const origin = endpoints.syncOriginFor(country);
    // A code is good for one registration: a machine that could not keep its secrets must not use it up.
    secrets.assertEncryptionIsProtected();
    logger.info("device", "redeeming a pairing code", { country, origin });

    // The request carries the fingerprint, which is why a terminal without a config is turned away
    // above.
    const { hardwareFingerprint } = config;
    const answer = await fetchWhole(
      options,
      `${origin}/v1/devices/pair`,
      {
        method: "POST",
        headers: { "content-type": "application/json", [APP_VERSION_HEADER]: appVersion },
        body: JSON.stringify({ code, hardwareFingerprint }),
      },
      PAIRING_TIMEOUT_MS,
    ).catch((error: unknown) => {
      throw unreached(reasonOf(error));
    });
    if (!answer.ok) throw refusalOf(answer);
    const registration = parseJson(answer.text);
    // One known field is enough to pass: {"deviceId":"d1"} goes on and is then rejected as
    // incomplete, while {"status":"ok"} counts as an answer from somebody else.
    if (!isRecord(registration) || !ANSWER_FIELDS.some((field) => field in registration)) {
      throw unreached("something other than head office answered");
    }
    // Narrows the registration, so that the fields below are non-empty strings. It has to come
    // before they are read.
    assertCompleteResponse(registration);
    const { deviceId, brandId, storeId, deviceCode } = registration;
    const countryCode = countryOfProduct(registration.countryCode, product);

    // Runs before the new token is stored, because deviceIdsOf judges the config by whether the
    // present token can be read. The new id is left out: with former ids d1 and d2, pairing as d1
    // again leaves d2.
    const formerDeviceIds = (await deviceIdsOf(config)).filter((id) => id !== deviceId);
    const encryptedPepper = await secrets.storeBrandPepper(registration.pepper);
    const encryptedDeviceToken = await secrets.storeDeviceToken(registration.deviceToken);
    const provisionedAt = currentInstant();
    const identity = { deviceId, brandId, storeId, deviceCode, countryCode, provisionedAt };
    await record.recordProvisioning(identity, encryptedPepper, encryptedDeviceToken, formerDeviceIds);
    // Follows the record call, since a status worked out earlier would still describe the former
    // identity.
    invalidateTerminalStatus();
    noteServerContact(answer.date);
    return identity;
  }

  /**
   * The ids under which this terminal has been paired. A file whose secrets cannot be read was probably copied from another
   * computer: the ids in it are that one's.
   */
  async function deviceIdsOf({ identity, formerDeviceIds = [] }: TerminalConfig): Promise<readonly string[]> {
    // Any resolved value counts as readable; only a rejection marks the file as foreign.
    const isOwnFile = await secrets.getDeviceToken().then(
      () => true,
      () => false,
    );
    // Former ids ["d1"] with identity d2 give ["d1", "d2"]. The Set drops the current id if it is
    // already among the former ones.
    return isOwnFile && identity ? [...new Set([...formerDeviceIds, identity.deviceId])] : [];
  }

  return { redeemPairingCode: (typed: string) => inTurn(() => redeem(typed)) };
}

/** Returns the edition whose head office issued the code, or null for an invalid code. */
export function productFromPairingCode(text: string): SoftwareProduct | null {
  const code = normalizePairingCode(text);
  if (!isPairingCodeShape(code)) return null;
  // The first character of the normalized code selects the product. A prefix that no product uses
  // gives null, just as a wrong shape does.
  return SOFTWARE_PRODUCTS.find((product) => PAIRING_CODE_PRODUCT_PREFIX[product] === code[0]) ?? null;
}

/**
 * Both refusals name the field "code" and differ in their constraint, so a caller can tell a
 * typing mistake from a code for another edition.
 */
function productOfThisBuild(code: string): SoftwareProduct {
  const product = productFromPairingCode(code);
  if (!product) {
    throw appError(
      "VALIDATION_FAILED",
      "That does not look like a pairing code. Check it against the admin panel and try again.",
      { field: "code", constraint: "pairing-code-shape" },
    );
  }
  if (product !== BUILD_PRODUCT) {
    const other = PRODUCT_IDENTITIES[HOME_COUNTRY_OF_PRODUCT[product]].name.en;
    throw appError(
      "VALIDATION_FAILED",
      `This pairing code is for a ${other} shop, and this is the ${PRODUCT_NAME} till. Install the ${other} till on this computer instead.`,
      { field: "code", constraint: "pairing-code-country" },
    );
  }
  return product;
}

/**
 * Covers a failed request, a successful answer without any known field, and an error status
 * without a readable error body. The reason in the params tells them apart.
 */
const unreached = (reason: string): AppError =>
  appError(
    "NETWORK_UNAVAILABLE",
    "Could not reach the server to register this terminal. Check the internet connection and try again — the pairing code is still valid.",
    { reason },
  );

/** Head office always says why it refuses. Without that, a proxy between here and there has answered. */
function refusalOf({ status, text }: WholeAnswer): AppError {
  // A body that does not fit the schema and an empty errors list both leave item undefined.
  const item = refusalSchema.safeParse(parseJson(text)).data?.errors[0];
  if (!item) return unreached(`status ${status} without an error body`);
  return appError(
    item.code === "INVALID_PAIRING_CODE" ? "INVALID_PAIRING_CODE" : "INTERNAL_ERROR",
    item.message || "The server refused to register this terminal. Generate a new pairing code and try again.",
    { status: String(status) },
  );
}
/**
 * Code and message are optional, so {"errors":[{}]} still counts as a refusal by head office: it
 * becomes INTERNAL_ERROR with the fallback sentence.
 */
const refusalSchema = z.object({
  errors: z.array(z.object({ code: z.string().optional(), message: z.string().optional() })),
});

function assertCompleteResponse(answer: unknown): asserts answer is PairingAnswer {
  // Object() turns null into an empty object, so reading a field cannot throw.
  const given = Object(answer) as Partial<Record<string, unknown>>;
  // An empty string counts as missing. Only names are reported: a reply without a pepper and with
  // an empty deviceToken gives "pepper, deviceToken", and no secret gets into the error.
  const missing = ANSWER_FIELDS.filter((field) => typeof given[field] !== "string" || given[field] === "");
  if (missing.length === 0) return;
  throw appError(
    "INTERNAL_ERROR",
    "The server accepted the pairing code but its reply was incomplete, so this terminal has not been registered. This is a version mismatch between the terminal and the server.",
    { missing: missing.join(", ") },
  );
}

function countryOfProduct(reported: string, product: SoftwareProduct): CountryCode {
  // The reported country need not be the product's home country, but must belong to the same
  // product. Object.hasOwn keeps inherited names such as "toString" from being looked up.
  if (Object.hasOwn(PRODUCT_OF_COUNTRY, reported) && PRODUCT_OF_COUNTRY[reported as CountryCode] === product) {
    return reported as CountryCode;
  }
  throw appError(
    "INTERNAL_ERROR",
    "The server that issued this pairing code reports a brand of another product than the code does. This terminal has not been registered.",
    { fromCode: product, fromServer: reported },
  );
}
