import { BackupView } from "#ui/screens/backup/BackupView.tsx";
import { useBackupScreen } from "#ui/screens/backup/useBackupScreen.ts";

export function BackupScreen() {
  return <BackupView {...useBackupScreen()} />;
}
