/*
 * Holds the name and password of the sign-in form and passes them to the session. A failure
 * becomes a sentence for the user, and it is also logged when its code is not among those that
 * ordinary use brings about.
 */
import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import { type ErrorCode, toAppError } from "#shared/errors.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { signInRefusal } from "#ui/screens/sign-in/refusals.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface SignInModel {
  readonly username: string;
  readonly setUsername: (username: string) => void;
  readonly password: string;
  readonly setPassword: (password: string) => void;
  readonly error: string | undefined;
  readonly isBusy: boolean;
  /** After a successful sign-in the route guards redirect. */
  readonly submit: () => void;
}

export function useSignIn(): SignInModel {
  const t = useStrings();
  const { signIn } = useSession();
  const [username, setUsername] = useState("");
  const [password, setPassword] = useState("");
  const { error, isBusy, run } = useTask((failure) => {
    const { code } = toAppError(failure).primary;
    // Only the code goes into the log, neither the name nor the password.
    if (!EXPECTED.includes(code)) log.error("auth", "sign-in failed unexpectedly", { code });
    return signInRefusal(failure, t);
  });
  const submit = async () => {
    const isDone = await run(() => signIn(username, password));
    // The name stays, so after a refusal only the password has to be typed again.
    if (!isDone) setPassword("");
  };
  return { username, setUsername, password, setPassword, error, isBusy, submit: () => void submit() };
}

/**
 * These have a plain cause, such as a mistyped password, and would only fill the log with errors.
 */
const EXPECTED: readonly ErrorCode[] = [
  "DEVICE_NOT_REGISTERED",
  "STORE_OUT_OF_SCOPE",
  "NOT_AUTHENTICATED",
  "VALIDATION_FAILED",
];
