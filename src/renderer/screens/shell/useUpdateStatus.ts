import { useEffect, useState } from "react";
import type { UpdateStatus } from "#bridge/contract.ts";
import { subscribe, tryInvoke } from "#bridge/page/client.ts";

/** The host's update status. `undefined` until the host has reported it. */
export function useUpdateStatus(): UpdateStatus | undefined {
  const [status, setStatus] = useState<UpdateStatus>();
  useEffect(() => {
    const end = subscribe("update:status", setStatus);
    void tryInvoke("update:get-status").then((answer) => answer.ok && setStatus(answer.value));
    return end;
  }, []);
  return status;
}
