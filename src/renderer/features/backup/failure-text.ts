import { PRODUCT_NAME } from "#shared/constants/build.ts";
import { isDiskFull, toAppError } from "#shared/errors.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/**
 * Most failures of backups are shown as they were worded, in English, because they name files and drives. Those that shops
 * meet have a text: an unplugged drive, a mistyped passphrase and the wrong file.
 */
export function backupFailureText(failure: unknown, t: Strings): string {
  const { primary } = toAppError(failure);
  if (isDiskFull(primary)) return t.errorDiskFull;
  const { field, constraint } = primary.params;
  switch (`${String(field)} ${String(constraint)}`) {
    case "folder unreachable":
      return t.backupFolderUnreachable;
    case "passphrase unwrap":
      return t.restoreNotOpened;
    case "backupFile truncated":
      return t.restoreTruncated;
    case "backupFile magic":
      return fill(t.restoreNoBackup, { product: PRODUCT_NAME });
    default:
      return messageOf(failure);
  }
}
