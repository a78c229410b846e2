import { useEffect } from "react";
import { useAttendanceOn } from "#ui/features/attendance/useAttendanceOn.ts";
import { PairAgainNotice } from "#ui/features/pairing/PairAgainNotice.tsx";
import { BootstrapGate } from "#ui/screens/pairing/BootstrapGate.tsx";
import { useAwaitingBootstrap } from "#ui/screens/pairing/useAwaitingBootstrap.ts";
import { SignInView } from "#ui/screens/sign-in/SignInView.tsx";
import { useSignIn } from "#ui/screens/sign-in/useSignIn.ts";

/** `onShown` is called once the form can be used. */
export function SignInScreen({ onShown }: { readonly onShown?: () => void }) {
  const isAwaitingAccounts = useAwaitingBootstrap();
  const signIn = useSignIn();
  const hasClock = useAttendanceOn();
  useEffect(() => {
    if (isAwaitingAccounts === false) onShown?.();
  }, [isAwaitingAccounts, onShown]);

  if (isAwaitingAccounts === undefined) return null;
  return isAwaitingAccounts ? (
    <BootstrapGate />
  ) : (
    <SignInView {...signIn} hasClock={hasClock} notice={<PairAgainNotice />} />
  );
}
