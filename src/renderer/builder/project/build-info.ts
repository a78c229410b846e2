/* Shown in the About dialog, and written into design files. Raise both when the builder's files change. */

export const APP_VERSION = "1.0.0";
export const BUILD_DATE = "2026-12-26T00:00:00.000Z";

/** The builder makes no network requests. */
export const OFFLINE: boolean = true;
