import { useAttendanceOn } from "#ui/features/attendance/useAttendanceOn.ts";
import { PairAgainNotice } from "#ui/features/pairing/PairAgainNotice.tsx";
import { BootstrapGate } from "#ui/screens/pairing/BootstrapGate.tsx";
import { useAwaitingBootstrap } from "#ui/screens/pairing/useAwaitingBootstrap.ts";
import { useLedgerPreparedFor } from "#ui/screens/shell/usePreparedLedger.ts";
import { SignInView } from "#ui/screens/sign-in/SignInView.tsx";
import { useSignIn } from "#ui/screens/sign-in/useSignIn.ts";

export function SignInScreen() {
  const isAwaitingAccounts = useAwaitingBootstrap();
  const signIn = useSignIn();
  const hasClock = useAttendanceOn();
  useLedgerPreparedFor(signIn.username.trim());
  if (isAwaitingAccounts === undefined) return null;
  return isAwaitingAccounts ? (
    <BootstrapGate />
  ) : (
    <SignInView {...signIn} hasClock={hasClock} notice={<PairAgainNotice />} />
  );
}
