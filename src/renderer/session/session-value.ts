import { createContext, useCallback, useContext } from "react";
import type { SessionInfo } from "#bridge/contract.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import type { Actor } from "#ui/db/audit.ts";
import { asUserId } from "#ui/db/ids.ts";

/** Who works at the till, and what they may do. */
export interface SessionValue {
  /** "restoring" only at the start. */
  readonly status: "restoring" | "signed-in" | "signed-out";
  /** As the host keeps it; its `user` is the person as they were at sign-in. */
  readonly session: SessionInfo | null;
  /** The person as head office knows them now. Follows `session` a moment later. */
  readonly user: User | null;
  /** The brand's own choices of what a role may do. */
  readonly roleConfigs: readonly RoleConfig[];
  /** Whether `can` knows whom it speaks of: until then it refuses everything. */
  readonly authorizationReady: boolean;
  readonly can: (capability: Capability) => boolean;

  /** Rejects with the reason: `renderError` words it. */
  readonly signIn: (username: string, password: string) => Promise<void>;
  /** "credentials" for a wrong password as for a person who may not work here: nobody learns which. */
  readonly switchStaff: (userId: string, password: string) => Promise<"ok" | "credentials">;
  readonly signOut: () => Promise<void>;
  /** Without a store the person is asked again which one. */
  readonly setActiveStore: (storeId?: string) => Promise<void>;
  readonly markPasswordChanged: () => Promise<void>;
}

export const SessionContext = createContext<SessionValue | null>(null);

export function useSession(): SessionValue {
  const value = useContext(SessionContext);
  if (!value) throw new Error("useSession must be used within a <SessionProvider>.");
  return value;
}

/** Answers whom a write is made for. Ask at the moment of the write: a name can change while somebody is signed in. */
export function useActor(): () => Actor {
  const { session, user } = useSession();
  const userId = session?.user.userId ?? "";
  const name = user?.name ?? session?.user.name ?? "";
  return useCallback(() => ({ userId: asUserId(userId), name }), [userId, name]);
}
