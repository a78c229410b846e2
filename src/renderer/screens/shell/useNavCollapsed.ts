import { useRememberedFlag } from "#ui/hooks/useRememberedFlag.ts";

/** Whether the navigation is collapsed to icons. Stored per terminal, not per user. */
export const useNavCollapsed = () => useRememberedFlag("korvanest.nav.collapsed", false);
