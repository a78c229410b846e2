import { useMediaQuery } from "#ui/components/useMediaQuery.ts";
import { useRememberedFlag } from "#ui/hooks/useRememberedFlag.ts";

/**
 * Whether the navigation is collapsed to icons. Until somebody chooses, it leaves a small window to the screen. Stored
 * per terminal, not per user.
 */
export const useNavCollapsed = () => useRememberedFlag("korvanest.nav.collapsed", useMediaQuery("(width < 69rem)"));
