import { createContext, useContext } from "react";
import type { AppInfo, TerminalInfo } from "#bridge/contract.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Available to every screen. Read once at start-up, and constant until the page reloads. */
export interface BootValue {
  readonly database: TillDatabase;
  readonly appInfo: AppInfo;
  readonly terminal: TerminalInfo;
}

export const BootContext = createContext<BootValue | null>(null);

export function useBoot(): BootValue {
  const value = useContext(BootContext);
  if (!value) throw new Error("useBoot must be used within a <BootGate>.");
  return value;
}
