/*
 * Connects the change-password model to its view, passing the whole model as props.
 */
import { ChangePasswordView } from "#ui/screens/sign-in/ChangePasswordView.tsx";
import { useChangePassword } from "#ui/screens/sign-in/useChangePassword.ts";

export function ChangePasswordScreen() {
  return <ChangePasswordView {...useChangePassword()} />;
}
