import { useState } from "react";
import { invoke } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface PairingModel {
  readonly code: string;
  readonly setCode: (code: string) => void;
  readonly error: string | undefined;
  readonly isBusy: boolean;
  readonly pair: () => void;
}

/** Asks the host to redeem a pairing code, then reloads the page. */
export function usePairing(): PairingModel {
  const t = useStrings();
  const [code, setCode] = useState("");
  const [isPaired, setPaired] = useState(false);
  // Shows the host's own English message, which says what is wrong and whether the code is still valid.
  const task = useTask((failure) => toAppError(failure).primary.message || t.pairingFailed);
  return {
    code,
    setCode,
    error: task.error,
    isBusy: task.isBusy || isPaired,
    pair: () =>
      void task.run(async () => {
        await invoke("device:pair", { code });
        setPaired(true);
        location.reload();
      }),
  };
}
