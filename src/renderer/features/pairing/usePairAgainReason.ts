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

/** Returns why this paired terminal must be paired again, or `undefined` while its pairing works. */
export function usePairAgainReason(): StringKey | undefined {
  const { provisioned, secretsUnusable } = useBoot().terminal;
  const { failureCode } = useReplication().connection;
  if (!provisioned) return undefined;
  return secretsUnusable ? "pairAgainSecrets" : pairingRefusal(failureCode);
}
