/*
 * Lays out the sign-in card: notices first, then the form with its error, then a link to the clock
 * page where `hasClock` is set. Values, setters and `submit` come from the model, so the view
 * holds no credentials itself. After a failure, focus goes to whichever box most likely needs
 * filling.
 */
import Clock from "lucide-react/icons/clock";
import type { ReactNode } from "react";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { PasswordField } from "#ui/components/PasswordField.tsx";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { CLOCK_PATH } from "#ui/routes/route-table.ts";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { EntranceForm } from "#ui/screens/sign-in/EntranceForm.tsx";
import { SubmitButton } from "#ui/screens/sign-in/SubmitButton.tsx";
import type { SignInModel } from "#ui/screens/sign-in/useSignIn.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function SignInView(props: SignInModel & { readonly hasClock: boolean; readonly notice?: ReactNode }) {
  const { username, setUsername, password, setPassword, error, isBusy, submit } = props;
  const t = useStrings();
  // A single ref serves two boxes. It is attached to the username while that is blank and to the
  // password otherwise, so both inputs must test the same `isNameless`.
  const boxToFill = useFocusOnFailure(error);
  // A username of spaces alone counts as blank: "  " sends focus to the username, "sam" to the
  // password. An error marks both fields invalid either way, without saying which one was wrong.
  const isNameless = username.trim() === "";
  return (
    <EntranceCard title={t.signInTitle} detail={t.signInSubtitle}>
      {props.notice}
      <EntranceForm error={error} onSubmit={submit}>
        <Field label={t.username}>
          <Input
            ref={isNameless ? boxToFill : undefined}
            autoFocus
            dir="ltr"
            value={username}
            onValueChange={setUsername}
            autoComplete="username"
            autoCapitalize="none"
            spellCheck={false}
            disabled={isBusy}
            aria-invalid={error !== undefined}
            className="h-button"
          />
        </Field>
        <PasswordField
          ref={isNameless ? undefined : boxToFill}
          label={t.password}
          value={password}
          onChange={setPassword}
          autoComplete="current-password"
          disabled={isBusy}
          isInvalid={error !== undefined}
        />
        <SubmitButton isBusy={isBusy} label={t.signIn} busyLabel={t.signingIn} />
      </EntranceForm>
      {props.hasClock && (
        <ButtonLink to={CLOCK_PATH} variant="outline">
          <Clock />
          {t.clockOpen}
        </ButtonLink>
      )}
    </EntranceCard>
  );
}
