import { useState } from "react";
import { toast } from "sonner";
import { log } from "#bridge/page/client.ts";
import type { PunchKind } from "#shared/constants/attendance.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { serverContactAt } from "#ui/boot/server-contact.ts";
import { PasswordField } from "#ui/components/PasswordField.tsx";
import { WriteDialog } from "#ui/components/WriteDialog.tsx";
import type { ClockRow } from "#ui/db/attendance/board.ts";
import { clockOwnWithPassword } from "#ui/db/attendance/punch.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { newClientId } from "#ui/db/ids.ts";
import { type BranchClock, punchDoneText } from "#ui/features/attendance/punch-texts.ts";
import { useFocusOnFailure, useTask } from "#ui/hooks/useTask.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface PasswordDialogProps {
  readonly row: ClockRow;
  readonly kind: PunchKind;
  readonly clock: BranchClock;
  readonly branch: Branch;
  readonly isOffline: boolean;
  readonly onClose: () => void;
}

const WRONG_PASSWORD = new Error("A wrong password.");

export function PasswordDialog({ row, kind, clock, branch, isOffline, onClose }: PasswordDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  const [clientPunchId] = useState(newClientId);
  const [password, setPassword] = useState("");
  const { isBusy, error, run } = useTask((failure) => {
    setPassword("");
    if (failure === WRONG_PASSWORD) return t.clockWrongPassword;
    log.warn("attendance", "could not record the punch", { code: toAppError(failure).code });
    return errorText(renderError(failure, t));
  });
  const box = useFocusOnFailure(error);
  const { id: userId, name } = row.user;

  async function punch() {
    const scope = { ...branch, serverContactAt: serverContactAt() };
    const result = await clockOwnWithPassword(database, { clientPunchId, userId, kind, password }, scope);
    if (!result.ok) throw WRONG_PASSWORD;
    toast.success(punchDoneText(result.punch, clock, t), { description: isOffline && t.clockOfflineNote });
    onClose();
  }

  const action = kind === "in" ? t.clockButtonIn : t.clockButtonOut;
  return (
    <WriteDialog
      title={fill(kind === "in" ? t.clockDialogIn : t.clockDialogOut, { name })}
      description={fill(t.clockDialogDescription, { name })}
      action={isBusy ? t.clockSaving : action}
      canSubmit={password !== ""}
      isBusy={isBusy}
      error={error}
      onSubmit={() => run(punch)}
      onClose={onClose}
    >
      <PasswordField
        ref={box}
        autoFocus
        label={t.clockPassword}
        value={password}
        onChange={setPassword}
        autoComplete="current-password"
        isInvalid={error !== undefined}
      />
    </WriteDialog>
  );
}
