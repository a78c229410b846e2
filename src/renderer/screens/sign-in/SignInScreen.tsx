import { lazy, useEffect, useState } from "react";
import { useAttendanceOn } from "#ui/features/attendance/useAttendanceOn.ts";
import { DataLossNotice, useDataLoss } from "#ui/features/backup/DataLossNotice.tsx";
import { PairAgainNotice } from "#ui/features/pairing/PairAgainNotice.tsx";
import { BootstrapGate } from "#ui/screens/pairing/BootstrapGate.tsx";
import { useAwaitingBootstrap } from "#ui/screens/pairing/useAwaitingBootstrap.ts";
import { SignInView } from "#ui/screens/sign-in/SignInView.tsx";
import { useSignIn } from "#ui/screens/sign-in/useSignIn.ts";

const RecoveryScreen = lazy(async () => ({
  default: (await import("#ui/screens/sign-in/RecoveryScreen.tsx")).RecoveryScreen,
}));

/** `onShown` is called once the form can be used. */
export function SignInScreen({ onShown }: { readonly onShown?: () => void }) {
  const isAwaitingAccounts = useAwaitingBootstrap();
  const signIn = useSignIn();
  const hasClock = useAttendanceOn();
  const hasLostData = useDataLoss() !== null;
  const [isRecovering, setRecovering] = useState<boolean>();
  // Decided once: the accounts may arrive while somebody reads what was lost.
  if (isRecovering === undefined && isAwaitingAccounts !== undefined) {
    setRecovering(isAwaitingAccounts && hasLostData);
  }
  useEffect(() => {
    if (isAwaitingAccounts === false) onShown?.();
  }, [isAwaitingAccounts, onShown]);

  if (isAwaitingAccounts === undefined) return null;
  if (isRecovering) return <RecoveryScreen canSignIn={!isAwaitingAccounts} onSignIn={() => setRecovering(false)} />;
  return isAwaitingAccounts ? (
    <BootstrapGate />
  ) : (
    <SignInView
      {...signIn}
      hasClock={hasClock}
      notice={
        <>
          <PairAgainNotice />
          <DataLossNotice />
        </>
      }
    />
  );
}
