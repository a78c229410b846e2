/*
 * Establishes who this terminal is, creating and saving an identity on the first start. A stored
 * config is used if there is one; otherwise a fingerprint is derived from the hardware and
 * written. The config then passes through the development hook, and the status is built from
 * whatever that returns. The promise of this work is kept, so that simultaneous callers wait for
 * one attempt, until it fails or is invalidated.
 */
import { logger } from "#main/log/logger.ts";
import { isProvisioned, type TerminalConfig } from "#main/terminal/config.ts";
import { defaultDeviceCode, deriveFingerprint, type HardwareIdentifiers } from "#main/terminal/fingerprint.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { toAppError } from "#shared/errors.ts";

/** This terminal's identity. While it is unpaired, the three ids are absent and the device code is only a proposal. */
export interface TerminalStatus {
  /**
   * Keeps its value through pairing, and is also what the proposed device code is derived from.
   */
  readonly fingerprint: string;
  readonly source: TerminalConfig["source"];
  readonly deviceCode: string;
  readonly brandId?: string;
  readonly storeId?: string;
  readonly deviceId?: string;
  readonly formerDeviceIds?: readonly string[];
  readonly provisioned: boolean;
  readonly secretsAvailable: boolean;
  readonly configPath: string;
}

interface TerminalStatusOptions {
  readonly record: TerminalRecord;
  readonly readHardwareIdentifiers: () => Promise<HardwareIdentifiers>;
  readonly canStoreSecrets: () => boolean;
  readonly maybeProvisionForDevelopment: (config: TerminalConfig) => Promise<TerminalConfig>;
}

/** Computed once per process and shared by all callers. Pairing invalidates it. */
export function createTerminalStatus(options: TerminalStatusOptions) {
  const { record, readHardwareIdentifiers, canStoreSecrets, maybeProvisionForDevelopment } = options;
  // Holds the promise and not its result, so a second caller that arrives during the first read
  // joins it. Otherwise both could find no config and each write an identity.
  let established: Promise<TerminalStatus> | null = null;

  async function establish(): Promise<TerminalStatus> {
    // The hook runs after the config has been stored, because provisioning updates an existing
    // record and is refused without one.
    const config = await maybeProvisionForDevelopment((await loadIdentity()) ?? (await createIdentity()));
    const { identity, formerDeviceIds } = config;
    return {
      fingerprint: config.hardwareFingerprint,
      source: config.source,
      deviceCode: identity?.deviceCode ?? defaultDeviceCode(config.hardwareFingerprint),
      ...(identity && { brandId: identity.brandId, storeId: identity.storeId, deviceId: identity.deviceId }),
      ...(formerDeviceIds && { formerDeviceIds }),
      provisioned: isProvisioned(config),
      secretsAvailable: canStoreSecrets(),
      configPath: record.terminalConfigPath(),
    };
  }

  async function loadIdentity(): Promise<TerminalConfig | null> {
    const config = await record.readTerminalConfig();
    if (config) {
      const { hardwareFingerprint: fingerprint, source } = config;
      const provisioned = isProvisioned(config);
      logger.info("device", "terminal identity loaded", { fingerprint, source, provisioned });
    }
    return config;
  }

  // The identity is written before it is returned. That matters most for a random one, which could
  // not be derived again at the next start.
  async function createIdentity(): Promise<TerminalConfig> {
    logger.info("device", "no terminal config found; deriving identity for the first time");
    const derived = deriveFingerprint(await readHardwareIdentifiers());
    const { fingerprint, source, fallbackId } = derived;
    const config: TerminalConfig = {
      version: 1,
      hardwareFingerprint: fingerprint,
      source,
      ...(fallbackId && { fallbackId }),
    };
    // This write does not wait in the record's queue, which is acceptable only while no config
    // exists that a queued change could be working on.
    await record.writeTerminalConfig(config);
    if (source === "random") {
      logger.error("device", "no usable hardware identifiers; using a persisted random identity", {
        fingerprint,
        consequence: "identity will not survive a Windows reinstall",
      });
    } else {
      const contributors = derived.contributingKeys.join(",");
      logger.info("device", "derived terminal identity from hardware", { fingerprint, contributors });
    }
    return config;
  }

  function initialiseTerminal(): Promise<TerminalStatus> {
    if (established) return established;
    const attempt = establish().catch((error: unknown) => {
      // Clears only its own attempt. If attempt A is invalidated and B has started, a late failure
      // of A must leave B in place. After an ordinary failure the next call tries again.
      if (established === attempt) established = null;
      throw toAppError(error);
    });
    established = attempt;
    return attempt;
  }

  // An attempt already under way is not cancelled: those waiting for it still get its result, and
  // only later calls read the config again.
  function invalidateTerminalStatus(): void {
    established = null;
  }

  return { initialiseTerminal, invalidateTerminalStatus };
}
