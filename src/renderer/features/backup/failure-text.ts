import { isDiskFull, toAppError } from "#shared/errors.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** Failures of backups are shown as they were worded, in English, because they name files and drives. */
export const backupFailureText = (failure: unknown, t: Strings): string =>
  isDiskFull(toAppError(failure)) ? t.errorDiskFull : messageOf(failure);
