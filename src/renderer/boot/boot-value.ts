import { createContext, useContext } from "react";
import type { AppInfo, TerminalInfo } from "#bridge/contract.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** What every screen can count on. It is read once and stays as it is until the page is loaded again. */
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
