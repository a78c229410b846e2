/*
 * Decides what stands at the entrance: the recovery page, the first-replication gate or the
 * sign-in form. The choice rests on whether accounts are still awaited and whether data was lost.
 * Recovery is tested first, so it stays up even when accounts arrive in the meantime.
 */
import UserX from "lucide-react/icons/user-x";
import { lazy, useEffect, useState } from "react";
import { Alert } from "#ui/components/Alert.tsx";
import { useAttendanceOn } from "#ui/features/attendance/useAttendanceOn.ts";
import { DataLossNotice, useDataLoss } from "#ui/features/backup/DataLossNotice.tsx";
import { PairAgainNotice } from "#ui/features/pairing/PairAgainNotice.tsx";
import { BootstrapGate } from "#ui/screens/pairing/BootstrapGate.tsx";
import { useAwaitingBootstrap } from "#ui/screens/pairing/useAwaitingBootstrap.ts";
import { SignInView } from "#ui/screens/sign-in/SignInView.tsx";
import { useSignIn } from "#ui/screens/sign-in/useSignIn.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * `lazy` needs a default export, so the named one is wrapped. The module is loaded when recovery
 * is first rendered.
 */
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
    // State is set during render, and this cannot loop because the value is a boolean from then
    // on. If accounts arrive later, `isRecovering` stays true and only `canSignIn` changes.
    setRecovering(isAwaitingAccounts && hasLostData);
  }
  // `onShown` is a dependency, so a caller should pass a stable function; a new one is called
  // again.
  useEffect(() => {
    if (isAwaitingAccounts === false) onShown?.();
  }, [isAwaitingAccounts, onShown]);

  if (isAwaitingAccounts === undefined) return null;
  // Setting `false` rather than `undefined` keeps the decision above from being taken a second
  // time.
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
          <DismissedNotice />
        </>
      }
    />
  );
}

function DismissedNotice() {
  const t = useStrings();
  const { dismissed } = useSession();
  return (
    dismissed !== undefined && (
      <Alert variant="warning" role="status">
        <UserX />
        <p>{fill(t.signInAccountClosed, { name: dismissed })}</p>
      </Alert>
    )
  );
}
