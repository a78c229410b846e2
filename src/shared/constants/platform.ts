/** The id of the only document of `platform_settings`. */
export const PLATFORM_SETTINGS_ID = "platform";
