import { createContext, type ReactNode, useContext, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { type AlertActions, type AlertSnapshot, createAlertStore } from "#ui/features/alerts/alert-store.ts";

const POLL_MS = 300_000;

/** The actions are stable references until the signed-in person changes. */
interface TillAlerts extends AlertSnapshot, AlertActions {
  /** A counter. The bell opens whenever it rises. */
  readonly bellRequest: number;
  readonly requestBell: () => void;
}

const TillAlertsContext = createContext<TillAlerts | null>(null);

interface TillAlertsProviderProps {
  readonly userId: string | undefined;
  readonly children: ReactNode;
}

/** Holds the one count and view that the bell, the banner and the alerts screen share. */
export function TillAlertsProvider({ userId, children }: TillAlertsProviderProps) {
  const store = useMemo(() => createAlertStore(userId), [userId]);
  useEffect(() => store.start(POLL_MS), [store]);
  const snapshot = useSyncExternalStore(store.subscribe, store.getSnapshot);
  const [bellRequest, setBellRequest] = useState(0);
  const value = useMemo(
    () => ({ ...snapshot, ...store.actions, bellRequest, requestBell: () => setBellRequest((count) => count + 1) }),
    [snapshot, store, bellRequest],
  );
  return <TillAlertsContext value={value}>{children}</TillAlertsContext>;
}

export function useTillAlerts(): TillAlerts {
  const value = useContext(TillAlertsContext);
  if (!value) throw new Error("useTillAlerts() must be used inside <TillAlertsProvider>");
  return value;
}
