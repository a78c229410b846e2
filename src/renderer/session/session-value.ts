import { createContext, useCallback, useContext } from "react";
import type { SessionInfo } from "#bridge/contract.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import type { Actor } from "#ui/db/audit.ts";
import { asUserId } from "#ui/db/ids.ts";

/** The signed-in user and their capabilities. */
export interface SessionValue {
  /** "restoring" only at the start. */
  readonly status: "restoring" | "signed-in" | "signed-out";
  /** The host's session. Its `user` follows the live document a moment later. */
  readonly session: SessionInfo | null;
  /** The live user document. Arrives a moment after `session`. */
  readonly user: User | null;
  /** The name of the person whom head office has just signed out by closing their account or moving it elsewhere. */
  readonly dismissed?: string | undefined;
  /** The brand's overrides of each role's capabilities. */
  readonly roleConfigs: readonly RoleConfig[];
  /** False until the user has loaded; until then `can` returns false. */
  readonly authorizationReady: boolean;
  readonly can: (capability: Capability) => boolean;

  /** Rejects with an error that `renderError` can translate. */
  readonly signIn: (username: string, password: string) => Promise<void>;
  /**
   * Resolves to "credentials" both for a wrong password and for a user who may not work here, so as not to reveal
   * which.
   */
  readonly switchStaff: (userId: string, password: string) => Promise<"ok" | "credentials">;
  readonly signOut: () => Promise<void>;
  /** Without a store id, the store chooser is shown again. */
  readonly setActiveStore: (storeId?: string) => Promise<void>;
  readonly markPasswordChanged: () => Promise<void>;
}

export const SessionContext = createContext<SessionValue | null>(null);

export function useSession(): SessionValue {
  const value = useContext(SessionContext);
  if (!value) throw new Error("useSession must be used within a <SessionProvider>.");
  return value;
}

/** Returns a getter for the user to stamp on a write. Call it at the time of the write: the name may have changed. */
export function useActor(): () => Actor {
  const { session, user } = useSession();
  const userId = session?.user.userId ?? "";
  const name = user?.name ?? session?.user.name ?? "";
  return useCallback(() => ({ userId: asUserId(userId), name }), [userId, name]);
}
