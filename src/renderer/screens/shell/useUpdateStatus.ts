import { useEffect, useState } from "react";
import type { UpdateStatus } from "#bridge/contract.ts";
import { subscribe, tryInvoke } from "#bridge/page/client.ts";

/** How the host stands with a newer version of the program; nothing before it has told. */
export function useUpdateStatus(): UpdateStatus | undefined {
  const [status, setStatus] = useState<UpdateStatus>();
  useEffect(() => {
    const end = subscribe("update:status", setStatus);
    void tryInvoke("update:get-status").then((answer) => answer.ok && setStatus(answer.value));
    return end;
  }, []);
  return status;
}
