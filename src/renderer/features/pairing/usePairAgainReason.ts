import type { SyncStatus } from "#bridge/sync.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** Head office's error codes that only a new pairing fixes. */
const REFUSALS: Partial<Record<ErrorCode, StringKey>> = {
  DEVICE_REVOKED: "syncDeviceRevoked",
  DEVICE_REMOVED: "pairAgainUnknown",
  DEVICE_NOT_REGISTERED: "pairAgainUnknown",
};

/** Returns the sentence for a failure code that means "pair again", or `undefined` for any other code. */
export const pairingRefusal = (code: ErrorCode | undefined): StringKey | undefined => code && REFUSALS[code];

/**
 * Returns the code with which head office turns this terminal away although nothing is wrong here. It ends when head office
 * mends its fault, and the terminal keeps trying.
 */
export function passingRefusal({ failureCode }: SyncStatus): ErrorCode | undefined {
  const hasOtherAdvice =
    failureCode === "NETWORK_UNAVAILABLE" || failureCode === "PROVIDER_NOT_CONFIGURED" || pairingRefusal(failureCode);
  return hasOtherAdvice ? undefined : failureCode;
}

/** Returns why this paired terminal must be paired again, or `undefined` while its pairing works. */
export function usePairAgainReason(): StringKey | undefined {
  const { provisioned, secretsUnusable } = useBoot().terminal;
  const { failureCode } = useReplication().connection;
  if (!provisioned) return undefined;
  return secretsUnusable ? "pairAgainSecrets" : pairingRefusal(failureCode);
}
