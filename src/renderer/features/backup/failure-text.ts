import { isDiskFull, toAppError } from "#shared/errors.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** Most failures of backups are shown as they were worded, in English, because they name files and drives. */
export function backupFailureText(failure: unknown, t: Strings): string {
  const { primary } = toAppError(failure);
  const { field, constraint } = primary.params;
  if (isDiskFull(primary)) return t.errorDiskFull;
  // An unplugged drive is the one that shops meet most. Its folder is on the same screen.
  return field === "folder" && constraint === "unreachable" ? t.backupFolderUnreachable : messageOf(failure);
}
