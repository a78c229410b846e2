/*
 * Holds the state of the form for changing one's own password and carries out the change. A submit
 * first compares the two new passwords, then stores the change, then tells the session, and only
 * after both steps reports success and goes home. A difference between the new passwords and a
 * refused change are kept apart, so the form can show each in its own place.
 */
import { useState } from "react";
import { useNavigate } from "react-router";
import { toast } from "sonner";
import { hasBrandWideStoreAccess } from "#shared/constants/roles.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { changeOwnPassword } from "#ui/screens/sign-in/change-own-password.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface ChangePasswordModel {
  /** The user cannot work until the password is changed. */
  readonly isForced: boolean;
  /** Head office does not accept a password of this account from a till. */
  readonly isManagedInDashboard: boolean;
  readonly currentPassword: string;
  readonly setCurrentPassword: (password: string) => void;
  readonly newPassword: string;
  readonly setNewPassword: (password: string) => void;
  readonly confirmation: string;
  readonly setConfirmation: (password: string) => void;
  /**
   * The sentence for the last attempt that failed, or `undefined`.
   */
  readonly refusal: string | undefined;
  /** The error shown when the two new passwords differ. */
  readonly mismatch: string | undefined;
  readonly isBusy: boolean;
  readonly submit: () => void;
  readonly leave: () => void;
  readonly signOut: () => void;
}

export function useChangePassword(): ChangePasswordModel {
  const t = useStrings();
  const navigate = useNavigate();
  const { database } = useBoot();
  const { session, user, authorizationReady, markPasswordChanged, signOut } = useSession();
  const actor = useActor();
  const [currentPassword, setCurrentPassword] = useState("");
  const [newPassword, setNewPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  const [isMismatch, setMismatch] = useState(false);
  // Here this code means that the current password was wrong, so it gets the sentence known from
  // signing in. Other failures get their general text.
  const { error, isBusy, run, forgetError } = useTask((failure) =>
    toAppError(failure).primary.code === "NOT_AUTHENTICATED" ? t.signInFailed : errorText(renderError(failure, t)),
  );

  // Replaces the history entry, so that going back does not lead to the form again.
  const goHome = () => navigate(ROUTES.home.path, { replace: true });
  const submit = async () => {
    // Compared afresh and not read from the state of the same name, which still holds the result
    // of the previous attempt until the next render.
    const isMismatch = newPassword !== confirmation;
    setMismatch(isMismatch);
    // Runs before the early return, so an old refusal does not stay beside a new mismatch.
    forgetError();
    if (isMismatch) return;
    const isDone = await run(async () => {
      // The session is told only once the change has gone through; if this throws, the user is not
      // marked as done.
      await changeOwnPassword(database, actor(), { currentPassword, newPassword });
      await markPasswordChanged();
    });
    if (isDone) {
      toast.success(t.passwordChanged);
      await goHome();
    } else setCurrentPassword("");
  };

  return {
    isForced: session?.mustChangePassword === true,
    isManagedInDashboard: authorizationReady && user !== null && hasBrandWideStoreAccess(user.role),
    currentPassword,
    setCurrentPassword,
    newPassword,
    setNewPassword,
    confirmation,
    setConfirmation,
    refusal: error,
    mismatch: isMismatch ? t.passwordsDoNotMatch : undefined,
    isBusy,
    submit: () => void submit(),
    leave: () => void goHome(),
    signOut: () => void signOut(),
  };
}
