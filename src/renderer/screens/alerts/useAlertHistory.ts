import { useEffect, useState } from "react";
import type { RequestOf } from "#bridge/contract.ts";
import { log, tryInvoke } from "#bridge/page/client.ts";
import type { TillAlertHistory } from "#ui/features/alerts/till-alert.ts";

export type HistoryView = RequestOf<"alerts:history">["view"];

type HistoryState =
  | { readonly status: "loading" | "offline" | "failed" }
  | { readonly status: "ready"; readonly history: TillAlertHistory };

/** Reads the list once, and again on `retry`. Give the component a `key` that changes with the arguments. */
export function useAlertHistory(userId: string, view: HistoryView) {
  const [state, setState] = useState<HistoryState>({ status: "loading" });
  const isLoading = state.status === "loading";
  useEffect(() => {
    if (!isLoading) return undefined;
    let isWanted = true;
    void tryInvoke("alerts:history", { userId, view }).then((answer) => {
      if (!isWanted) return;
      if (answer.ok) setState({ status: "ready", history: answer.value as TillAlertHistory });
      else if (answer.error.code === "NETWORK_UNAVAILABLE") setState({ status: "offline" });
      else {
        log.warn("alerts", `the ${view} list could not be read`, { code: answer.error.code });
        setState({ status: "failed" });
      }
    });
    return () => {
      isWanted = false;
    };
  }, [isLoading, userId, view]);
  return { state, retry: () => setState({ status: "loading" }) };
}
