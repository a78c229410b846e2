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

/** Has the host redeem a pairing code. Everything then starts anew, for the paired terminal. */
export function usePairing(): PairingModel {
  const t = useStrings();
  const [code, setCode] = useState("");
  const [isPaired, setPaired] = useState(false);
  // The host says what is wrong with a code and whether it can be used again, in the language of unpaired terminals.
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
