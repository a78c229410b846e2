/*
 * Keeps one TillSession for as long as the provider is mounted and passes its state down through
 * SessionContext. The session starts in an effect, a state change that it reports rebuilds the
 * context value, and the calls in that value go straight back to the session.
 */
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import type { TerminalInfo } from "#bridge/contract.ts";
import { can } from "#shared/business/access/capability-checks.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { SessionContext, type SessionValue } from "#ui/session/session-value.ts";
import { TillSession } from "#ui/session/till-session.ts";

/** `database` and `terminal` come from the boot value, so they never change until the page reloads. */
export function SessionProvider({
  database,
  terminal,
  children,
}: {
  readonly database: TillDatabase;
  readonly terminal: TerminalInfo;
  readonly children: ReactNode;
}) {
  const [session] = useState(() => new TillSession(database, terminal));
  useEffect(() => session.start(), [session]);
  const state = useSyncExternalStore(session.subscribe, session.current);

  const value = useMemo((): SessionValue => {
    const { status, user, roleConfigs: configs } = state;
    const storeId = state.session?.activeStoreId;
    return {
      status,
      session: state.session,
      user,
      dismissed: state.dismissed,
      roleConfigs: configs,
      authorizationReady: status === "signed-in" && user !== null,
      // Answers false until the user document has loaded, even if the session already counts as
      // signed in. No store id is passed while no store is chosen.
      can: (capability) => user !== null && can(user, capability, { ...(storeId && { storeId }), configs }),
      signIn: (username, password) => session.signIn(username, password),
      switchStaff: (userId, password) => session.switchStaff(userId, password),
      signOut: () => session.signOut(),
      setActiveStore: (storeId) => session.setActiveStore(storeId),
      markPasswordChanged: () => session.markPasswordChanged(),
    };
  }, [session, state]);

  // Thrown while rendering, so that the nearest error boundary takes over and the children do not
  // work with a user or roles that are no longer followed.
  if (state.failure !== undefined) throw state.failure;
  return <SessionContext value={value}>{children}</SessionContext>;
}
