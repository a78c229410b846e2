/*
 * Spreads what the two hooks return into the view's props, the actions last.
 */
import { SyncView } from "#ui/screens/sync/SyncView.tsx";
import { useSyncActions } from "#ui/screens/sync/useSyncActions.ts";
import { useSyncScreen } from "#ui/screens/sync/useSyncScreen.ts";

export function SyncScreen() {
  return <SyncView {...useSyncScreen()} {...useSyncActions()} />;
}
