/*
 * Encrypts texts through the shell's secret store and reads the two pairing secrets back from the
 * terminal record. Storing a pairing secret only returns its encrypted form, while reading one
 * starts from the form that the record holds at that moment. Decrypted texts are cached beside the
 * form they came from, so a changed record makes the cached text stale. Encrypting and decrypting
 * both require that the shell is ready and that its protection is neither "none" nor "unknown".
 */
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import type { Shell } from "#main/shell/shell.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { appError } from "#shared/errors.ts";

/**
 * `Buffer.from` skips characters that are not base64 instead of throwing, so the form is checked
 * first. "QUI=" matches and "QUI" does not. The pattern also matches an empty string, which
 * `decryptSecret` therefore rejects separately.
 */
const BASE64 = /^(?:[A-Za-z0-9+/]{4})*(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?$/;

/** The two secrets that pairing gives this terminal, and the record's fields that hold them encrypted. */
const PAIRING_SECRETS = {
  encryptedPepper: {
    stored: "brand pepper stored in OS-protected storage",
    missing:
      "This terminal holds no brand pepper, so no password can be verified. It has not been paired with a brand yet.",
  },
  encryptedDeviceToken: {
    stored: "device token stored in OS-protected storage",
    missing:
      "This terminal holds no device token, so it cannot authenticate to the sync server. It has not been paired with a brand yet.",
  },
} as const;
type PairingSecret = keyof typeof PAIRING_SECRETS;

interface SecretsOptions {
  readonly shell: {
    readonly app: Pick<Shell["app"], "whenReady">;
    readonly platform: Pick<Shell["platform"], "name">;
    readonly secrets: Shell["secrets"];
  };
  readonly record: TerminalRecord;
}

export type Secrets = ReturnType<typeof createSecrets>;

/** Encrypts small texts for the operating system's current user. The plain texts exist only in memory. */
export function createSecrets({ shell, record }: SecretsOptions) {
  let isShellReady = false;
  // The flag is set in a promise callback, so it is still false right after `createSecrets`
  // returns, even if the shell was ready before.
  void shell.app.whenReady().then(() => (isShellReady = true));
  /** A cache of decrypted secrets. An entry is valid only while the record holds the same encrypted form. */
  const revealed: { [S in PairingSecret]?: { readonly protectedForm: string; readonly text: string } } = {};

  function assertEncryptionIsProtected(): void {
    // Readiness is checked first, so that `protection()` is not asked while its answer could still
    // be wrong.
    if (!isShellReady) {
      throw appError(
        "INTERNAL_ERROR",
        "The secret store was queried before the desktop shell was ready. Its availability check reports false until then, so an early check silently concludes encryption is unavailable.",
      );
    }
    const protection = shell.secrets.protection();
    if (protection === "none") {
      throw appError(
        "INTERNAL_ERROR",
        "This machine has no OS-backed secure storage, so the brand pepper cannot be stored safely. On Windows this means DPAPI is unavailable, which is not an expected state.",
      );
    }
    if (protection === "unknown") {
      throw appError(
        "INTERNAL_ERROR",
        `Storing the brand pepper is not supported on Linux: ${shell.platform.name} offers no way to check whether a real secret store is in use, and it silently falls back to a hardcoded plaintext password when none is. Provision this terminal on Windows.`,
      );
    }
  }

  async function encryptSecret(text: string): Promise<string> {
    assertEncryptionIsProtected();
    if (!text) throw appError("INTERNAL_ERROR", "Refusing to store an empty secret.");
    // Base64 turns the protected bytes into text for the record, in the form that `decryptSecret`
    // checks for.
    return Buffer.from(await shell.secrets.protect(text)).toString("base64");
  }

  /** `storeRenewed` receives a fresh protected form when the operating system asks for one. */
  async function decryptSecret(
    protectedForm: string,
    storeRenewed?: (protectedForm: string) => Promise<unknown>,
  ): Promise<string> {
    assertEncryptionIsProtected();
    if (!protectedForm || !BASE64.test(protectedForm)) {
      throw appError("INTERNAL_ERROR", "The stored secret is not valid base64.");
    }
    const { text, renew } = await shell.secrets.reveal(Buffer.from(protectedForm, "base64")).catch((error: unknown) => {
      throw appError(
        "INTERNAL_ERROR",
        "The stored brand pepper could not be decrypted on this machine. This usually means the terminal config was copied from another computer or the Windows user profile changed. The terminal must be re-provisioned.",
        { reason: reasonOf(error) },
      );
    });
    // Without `storeRenewed` a renewal request is ignored. Otherwise the renewal is awaited before
    // the text is returned, and a failure to encrypt or to store is only logged.
    if (renew && storeRenewed) {
      logger.info("secrets", "re-encrypting a secret at the OS key store’s request");
      try {
        await storeRenewed(await encryptSecret(text));
      } catch (error) {
        // The text was read, and the old protected form still works.
        logger.warn("secrets", "could not renew the protection of a secret", { reason: reasonOf(error) });
      }
    }
    return text;
  }

  // Reads the record on each call, even when the text is cached, because only the record tells
  // which pairing is in force. After a second pairing is recorded, the forms differ, the cached
  // text is passed over and the new form is decrypted.
  async function getPairingSecret(secret: PairingSecret): Promise<string> {
    const config = await record.readTerminalConfig();
    const protectedForm = config?.[secret];
    if (!protectedForm) {
      const deviceId = config?.identity?.deviceId ?? "(unregistered)";
      throw appError("DEVICE_NOT_REGISTERED", PAIRING_SECRETS[secret].missing, { deviceId });
    }
    const known = revealed[secret];
    if (known?.protectedForm === protectedForm) return known.text;
    const text = await decryptSecret(protectedForm, (renewed) =>
      // The terminal may have been paired again meanwhile, and that newer secret must not be overwritten.
      record.mutateTerminalConfig((current) =>
        current[secret] === protectedForm ? { ...current, [secret]: renewed } : current,
      ),
    );
    // The text is cached under the form read at the start. If a renewal has just replaced that
    // form in the record, the next call finds no match and decrypts the renewed form.
    revealed[secret] = { protectedForm, text };
    return text;
  }

  // Leaves the record and the cache alone, so `getPairingSecret` keeps returning the secret of the
  // recorded pairing until the new form is recorded.
  async function storePairingSecret(secret: PairingSecret, text: string): Promise<string> {
    const protectedForm = await encryptSecret(text);
    logger.info("secrets", PAIRING_SECRETS[secret].stored);
    return protectedForm;
  }

  function canStoreSecrets(): boolean {
    try {
      assertEncryptionIsProtected();
      return true;
    } catch {
      // The reason is dropped here; a caller that needs it can use `assertEncryptionIsProtected`,
      // which throws it.
      return false;
    }
  }

  return {
    assertEncryptionIsProtected,
    canStoreSecrets,
    encryptSecret,
    decryptSecret,
    getBrandPepper: () => getPairingSecret("encryptedPepper"),
    getDeviceToken: () => getPairingSecret("encryptedDeviceToken"),
    /** Both return the encrypted form. The secret takes effect once the caller has stored it with `recordProvisioning`. */
    storeBrandPepper: (pepper: string) => storePairingSecret("encryptedPepper", pepper),
    storeDeviceToken: (token: string) => storePairingSecret("encryptedDeviceToken", token),
  };
}
