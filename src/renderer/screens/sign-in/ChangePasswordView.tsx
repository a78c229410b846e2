/*
 * Renders the change-password page from a model that holds all its values and actions. Accounts
 * managed in the dashboard get an explanation and a way to sign out; others get a form with three
 * password fields. In both, `isForced` changes the wording, and in the form it also decides
 * whether the lower button signs out or leaves.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { PasswordField } from "#ui/components/PasswordField.tsx";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { EntranceForm } from "#ui/screens/sign-in/EntranceForm.tsx";
import { SubmitButton } from "#ui/screens/sign-in/SubmitButton.tsx";
import type { ChangePasswordModel } from "#ui/screens/sign-in/useChangePassword.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Two separate components, so the form's focus hooks run only when the form is shown.
 */
export const ChangePasswordView = (props: ChangePasswordModel) =>
  props.isManagedInDashboard ? <ManagedInDashboard {...props} /> : <ChangePasswordForm {...props} />;

/**
 * Signing out is the one action offered here, whether or not the change is forced.
 */
function ManagedInDashboard({ isForced, signOut }: ChangePasswordModel) {
  const t = useStrings();
  return (
    <EntranceCard title={t.passwordManagedInDashboardTitle}>
      <Alert variant="warning" role="status">
        <TriangleAlert />
        {t.passwordManagedInDashboardBody}
      </Alert>
      {isForced && <p>{t.passwordManagedInDashboardForced}</p>}
      <Button variant="outline" className="w-full" autoFocus onClick={signOut}>
        {t.signOut}
      </Button>
    </EntranceCard>
  );
}

/**
 * A mismatch takes precedence over a refusal in the error region. The confirmation is also checked
 * while typing: with "abcd" as the new password, "abc" is marked invalid, but an empty box is not
 * marked until there has been a refusal.
 */
function ChangePasswordForm(props: ChangePasswordModel) {
  const { isForced, currentPassword, newPassword, confirmation, refusal, mismatch, isBusy, submit, leave, signOut } =
    props;
  const t = useStrings();
  // Each kind of failure has its own box to return to: a refusal leads to the current password, a
  // mismatch to the confirmation.
  const currentBox = useFocusOnFailure(refusal);
  const confirmationBox = useFocusOnFailure(mismatch);
  // The host refuses only an empty field or a wrong current password, and that field has been cleared by then.
  const isMissing = (password: string) => refusal !== undefined && password === "";
  return (
    <EntranceCard title={t.changePasswordTitle} detail={isForced ? t.changePasswordRequired : undefined}>
      <EntranceForm error={mismatch ?? refusal} onSubmit={submit}>
        <PasswordField
          ref={currentBox}
          autoFocus
          label={t.currentPassword}
          value={currentPassword}
          onChange={props.setCurrentPassword}
          autoComplete="current-password"
          disabled={isBusy}
          isInvalid={isMissing(currentPassword)}
        />
        <PasswordField
          label={t.newPassword}
          value={newPassword}
          onChange={props.setNewPassword}
          autoComplete="new-password"
          disabled={isBusy}
          isInvalid={isMissing(newPassword)}
        />
        <PasswordField
          ref={confirmationBox}
          label={t.confirmNewPassword}
          value={confirmation}
          onChange={props.setConfirmation}
          autoComplete="new-password"
          disabled={isBusy}
          isInvalid={isMissing(confirmation) || (confirmation !== "" && confirmation !== newPassword)}
        />
        <SubmitButton isBusy={isBusy} label={t.savePassword} busyLabel={t.savingPassword} />
      </EntranceForm>
      <Button variant="ghost" className="w-full" disabled={isBusy} onClick={isForced ? signOut : leave}>
        {isForced ? t.signOut : t.cancel}
      </Button>
    </EntranceCard>
  );
}
