import { notedWriteSchema } from "#bridge/requests.ts";
import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { MAX_ID_LENGTH } from "#shared/constants/field-limits.ts";
import { DEVICE_COUNTER_NAMES, type LastNumbers } from "#shared/device-counters.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { DEVICE_CODE_PATTERN, MAX_DEVICE_CODE_LENGTH } from "#shared/utils/codes.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

const id = z.string().min(1).max(MAX_ID_LENGTH);
const nonEmptyText = z.string().min(1);
const ISSUED_NUMBERS_KEY = new RegExp(`^[^:\\s]{1,${MAX_ID_LENGTH}}:[A-Z0-9]{1,${MAX_DEVICE_CODE_LENGTH}}$`);

const lastNumbers = z.partialRecord(z.enum(DEVICE_COUNTER_NAMES), z.int().min(0));

const identitySchema = z.object({
  /** This terminal's document in the collection `devices`. */
  deviceId: id,
  brandId: id,
  storeId: id,
  deviceCode: z.string().regex(new RegExp(DEVICE_CODE_PATTERN)),
  countryCode: z.enum(keysOf(SUPPORTED_COUNTRIES)),
  provisionedAt: nonEmptyText,
});
export type TerminalIdentity = z.output<typeof identitySchema>;

/**
 * This machine's own settings, which never replicate. Add new fields as optional without changing `version`, so that
 * every earlier record still parses.
 */
export const terminalConfigSchema = z.object({
  version: z.literal(1),
  hardwareFingerprint: z.string().regex(/^[0-9A-F]{8}$/),
  source: z.enum(["hardware", "random"]),
  fallbackId: z.uuid().optional(),
  identity: identitySchema.optional(),
  /** The ids that this terminal had before it was paired again. */
  formerDeviceIds: z.array(id).optional(),
  encryptedPepper: nonEmptyText.optional(),
  encryptedDeviceToken: nonEmptyText.optional(),
  /** Maps a library's name to its folder. */
  imageLibraries: z.record(z.string().regex(/^[a-z0-9-]+$/), nonEmptyText).optional(),
  /** Maps a document type, or "<document type>:<business line>", to the system's printer name. */
  printers: z.record(nonEmptyText, nonEmptyText).optional(),
  printingHalted: z.boolean().optional(),
  promisedDeliveryOffsetDays: z.int().min(0).optional(),
  /** The highest numbers issued, under `issuedNumbersKey`. Nothing may ever lower or remove one. */
  issuedNumbers: z.record(z.string().regex(ISSUED_NUMBERS_KEY), lastNumbers).optional(),
  /** The id of the open session: a copy of an older `session.json` must not bring its session back. */
  openSession: nonEmptyText.optional(),
  /** When a snapshot last replaced the database. */
  snapshotRestoredAt: nonEmptyText.optional(),
  /** The last numbers issued before the database was lost. Set until a manager has dealt with the loss. */
  dataLoss: lastNumbers.optional(),
  /** The last order, payment or payout that the database has stored. Absent after a loss, and after a restore over sound data. */
  lastWrite: notedWriteSchema.optional(),
  // These are measured again regularly, so an invalid value is dropped rather than falling back to an older record.
  diskEncryption: z.enum(["on", "off", "unknown"]).optional().catch(undefined),
  lastServerContactAt: z.iso.datetime().optional().catch(undefined),
  clockReading: z.object({ time: z.int(), clock: z.int() }).optional().catch(undefined),
});
export type TerminalConfig = z.output<typeof terminalConfigSchema>;

export const issuedNumbersKey = (brandId: string, deviceCode: string): string => `${brandId}:${deviceCode}`;

/** The last numbers that this terminal has issued under its code. */
export const issuedNumbersOf = ({ identity, issuedNumbers }: TerminalConfig): LastNumbers | undefined =>
  identity && issuedNumbers?.[issuedNumbersKey(identity.brandId, identity.deviceCode)];

type ProvisionedConfig = TerminalConfig &
  Required<Pick<TerminalConfig, "identity" | "encryptedPepper" | "encryptedDeviceToken">>;

export const isProvisioned = (config: TerminalConfig | null): config is ProvisionedConfig =>
  config?.identity !== undefined && Boolean(config.encryptedPepper) && Boolean(config.encryptedDeviceToken);

export function requireIdentity(config: TerminalConfig | null): TerminalIdentity {
  if (isProvisioned(config)) return config.identity;
  throw appError(
    "DEVICE_NOT_REGISTERED",
    "This terminal has not been paired with a brand yet. Enter a pairing code from the brand admin panel to register it.",
    { deviceId: "(unregistered)" },
  );
}
