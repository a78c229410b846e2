import { useState } from "react";
import type { Capability } from "#shared/constants/capabilities.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { verifyApprover } from "#ui/features/stock-approval/verify-approver.ts";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import type { Approver } from "#ui/screens/returns/useReturnCart.ts";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill, type Template } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

type ApproverForm = ReturnType<typeof useApproverForm>;

/** A second person's username and password, checked on this till. */
export function useApproverForm(
  capability: Capability,
  misses: { readonly cannot: Template<"name">; readonly credentials: string },
) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const { session, roleConfigs } = useSession();
  const [username, setUsername] = useState("");
  const [password, setPassword] = useState("");
  const [isChecking, setChecking] = useState(false);
  const [miss, setMiss] = useState<string>();

  /** Resolves to `undefined` when the check fails. Never rejects. */
  async function verify(): Promise<Approver | undefined> {
    const { brandId = "" } = terminal;
    const store = { id: session?.activeStoreId ?? "", brandId };
    setChecking(true);
    setMiss(undefined);
    try {
      const answer = await verifyApprover({ database, brandId, store, roleConfigs, username, password, capability });
      if (answer.ok) return answer;
      setMiss(answer.reason === "cannot" ? fill(misses.cannot, answer) : misses.credentials);
    } catch (error) {
      setMiss(errorText(renderError(error, t)));
    } finally {
      setPassword("");
      setChecking(false);
    }
    return undefined;
  }

  const isComplete = username.trim() !== "" && password !== "";
  return { username, setUsername, password, setPassword, isComplete, isChecking, miss, verify };
}

interface ApproverFieldsProps {
  readonly form: ApproverForm;
  readonly usernameLabel: string;
  readonly disabled: boolean;
}

export function ApproverFields({ form, usernameLabel, disabled }: ApproverFieldsProps) {
  const t = useStrings();
  const passwordBox = useFocusOnFailure(form.miss);
  const common = { autoComplete: "off", disabled, "aria-invalid": form.miss !== undefined };
  return (
    <div className="grid grid-cols-2 gap-field">
      <Field label={usernameLabel} required>
        <Input
          {...common}
          dir="ltr"
          autoFocus
          autoCapitalize="none"
          spellCheck={false}
          value={form.username}
          onValueChange={form.setUsername}
        />
      </Field>
      <Field label={t.urPassword} required>
        <Input {...common} ref={passwordBox} type="password" value={form.password} onValueChange={form.setPassword} />
      </Field>
    </div>
  );
}
