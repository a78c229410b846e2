/** Backup failures are shown as they came, in English: they name files and system errors that support must hear. */
export const failureText = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure));
