import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { AcceptedRequestOf, AnswerOf, SessionInfo, SessionUser } from "#bridge/contract.ts";
import { sessionUserSchema } from "#bridge/requests.ts";
import { needsRehash, type Passwords } from "#main/auth/passwords.ts";
import { systemClock, type Clock } from "#main/clock.ts";
import { openAtomicJsonFile, type FileSteps } from "#main/files/atomic-json-file.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import type { TerminalStatus } from "#main/terminal/status.ts";
import { hasBrandWideStoreAccess, USER_ROLES, type UserRole } from "#shared/constants/roles.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** How long the page has to confirm that a restored session's user exists in its database. */
const CONFIRMATION_GRACE_MS = 30_000;

const sessionSchema = z.object({
  /** Each sign-in gets a new one. */
  id: z.string().min(1),
  user: sessionUserSchema,
  signedInAt: z.string().min(1),
  /** The store whose capabilities apply. */
  activeStoreId: z.string().min(1).optional(),
  mustChangePassword: z.boolean(),
});
type SessionRecord = z.output<typeof sessionSchema>;

/** Version 1 was readable, so anybody could write another user into it. */
const fileSchema = z.object({ version: z.literal(2), encryptedSession: z.string().min(1) });

interface SessionOptions {
  readonly folder: string;
  readonly passwords: Passwords;
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "updateTerminalConfig">;
  readonly secrets: Pick<Secrets, "encryptSecret" | "decryptSecret">;
  readonly initialiseTerminal: () => Promise<Pick<TerminalStatus, "storeId" | "deviceCode">>;
  /** Lets a developer make the first credential of an empty database; never in an installed build. */
  readonly isDevBootstrapEnabled: boolean;
  readonly clock?: Clock;
  readonly steps?: FileSteps;
}

export type Session = ReturnType<typeof createSession>;

/**
 * Tracks who is signed in. `session.json` restores the session after a restart, and the page must then confirm it. The file
 * is encrypted, and the terminal's record names the session that is open, so neither an edited file nor an earlier copy of
 * it signs anybody in.
 */
export function createSession(options: SessionOptions) {
  const {
    folder,
    passwords,
    record,
    secrets,
    initialiseTerminal,
    isDevBootstrapEnabled,
    clock = systemClock,
  } = options;
  const store = openAtomicJsonFile({
    path: join(folder, "session.json"),
    revive: (value) => fileSchema.parse(value),
    label: "session",
    // A backup copy would hold the previous user's session.
    keepsCopy: false,
    ...(options.steps && { steps: options.steps }),
  });
  /** Sign-ins, sign-outs and the restore never overlap, so memory and file always name the same user. */
  const inTurn = createQueue();
  let current: SessionRecord | null = null;
  let isFileConsulted = false;
  /** Set while a restored session awaits its confirmation. */
  let cancelGrace: (() => void) | null = null;
  const userListeners: ((user: SessionUser | null) => void)[] = [];

  function announceUser(): void {
    for (const listener of userListeners) listener(current?.user ?? null);
  }

  function stopGrace(): void {
    cancelGrace?.();
    cancelGrace = null;
  }

  /** If it is refused or the write fails, the previous session stays active. */
  async function beginSession(wanted: SessionRecord): Promise<SessionInfo> {
    const session = sessionSchema.parse(wanted);
    const { user, activeStoreId } = session;
    await assertTerminalStoreIsWorkable(user);
    if (activeStoreId) assertStoreInScope(user, activeStoreId);
    await writeSession(session);
    current = session;
    isFileConsulted = true;
    stopGrace();
    announceUser();
    logger.info("auth", "signed in", {
      username: user.username,
      role: user.role,
      store: activeStoreId ?? null,
      mustChangePassword: session.mustChangePassword,
    });
    return toSessionInfo(session);
  }

  async function writeSession(session: SessionRecord): Promise<void> {
    await store.write({ version: 2, encryptedSession: await secrets.encryptSecret(JSON.stringify(session)) });
    if (session.id !== current?.id) await record.updateTerminalConfig({ openSession: session.id });
  }

  async function readSession(): Promise<SessionRecord | null> {
    const file = await store.read();
    if (!file) return null;
    const session = sessionSchema.parse(JSON.parse(await secrets.decryptSecret(file.encryptedSession)));
    const { openSession } = (await record.readTerminalConfig()) ?? {};
    if (session.id !== openSession) throw new Error("this session has ended");
    return session;
  }

  async function assertTerminalStoreIsWorkable(user: SessionUser): Promise<void> {
    if (opensEveryStore(user)) return;
    const { storeId, deviceCode } = await initialiseTerminal();
    if (!storeId || user.storeIds.includes(storeId)) return;
    const { username, role } = user;
    logger.warn("auth", "refused a session on a terminal standing in another branch", {
      username,
      role,
      terminalStoreId: storeId,
      deviceCode,
    });
    throw appError("STORE_OUT_OF_SCOPE", "This terminal belongs to a branch you are not assigned to.", { storeId });
  }

  async function restore(): Promise<void> {
    if (isFileConsulted) return;
    isFileConsulted = true;
    try {
      current = await readSession();
    } catch (error) {
      logger.error("auth", "session file unreadable; starting signed out", { reason: reasonOf(error) });
    }
    if (!current) return;
    const { username, role } = current.user;
    logger.info("auth", "restored a session from a previous run; awaiting confirmation", {
      username,
      role,
      graceMs: CONFIRMATION_GRACE_MS,
    });
    cancelGrace = clock.after(CONFIRMATION_GRACE_MS, () => void inTurn(endUnconfirmed));
  }

  async function endUnconfirmed(): Promise<void> {
    if (!cancelGrace) return;
    logger.warn("auth", "restored session was never confirmed against the database; signing out", {
      graceMs: CONFIRMATION_GRACE_MS,
    });
    try {
      await endSession("restored session not confirmed");
    } catch (error) {
      logger.error("auth", "the session file could not be removed", { message: messageOf(error) });
    }
  }

  /** Memory is cleared first, so the session ends even if the file cannot be removed. */
  async function endSession(reason: string): Promise<void> {
    const ended = current;
    current = null;
    isFileConsulted = true;
    stopGrace();
    announceUser();
    // Either step ends the session for good, so another program may hold one of the two files.
    const isNoted =
      ended !== null &&
      (await record.updateTerminalConfig({ openSession: undefined }).then(
        () => true,
        () => false,
      ));
    await store.destroy().catch((error: unknown) => {
      if (!isNoted) throw error;
      logger.warn("auth", "the ended session's file could not be removed", { reason: reasonOf(error) });
    });
    if (ended) logger.info("auth", "signed out", { username: ended.user.username, reason });
  }

  const currentInfo = (): SessionInfo | null => current && toSessionInfo(current);

  /** Replaces the current session with a changed copy. Returns null when nobody is signed in. */
  const changeSession = (change: (session: SessionRecord) => SessionRecord): Promise<SessionInfo | null> =>
    inTurn(async () => current && beginSession(change(current)));

  return {
    /** The listener is called for a restored session only after the page has confirmed it. */
    onUserChange: (listener: (user: SessionUser | null) => void): void => void userListeners.push(listener),

    async signIn(request: AcceptedRequestOf<"auth:sign-in">): Promise<AnswerOf<"auth:sign-in">> {
      const { password, passwordHash, user, activeStoreId, mustChangePassword = false } = request;
      if (!password || !passwordHash) throw appError("NOT_AUTHENTICATED", "Enter your username and password.");
      const { username } = user;
      if (!(await passwords.verifyPassword(password, passwordHash))) {
        logger.warn("auth", "sign-in refused", { username });
        throw appError("NOT_AUTHENTICATED", "That username or password is not correct.");
      }
      const session = await inTurn(() =>
        beginSession({
          id: randomUUID(),
          user,
          signedInAt: currentInstant(),
          activeStoreId: activeStoreId || undefined,
          mustChangePassword,
        }),
      );
      if (!needsRehash(passwordHash)) return { session };
      try {
        const rehashedPassword = await passwords.rehashPassword(password, passwordHash);
        logger.info("auth", "credential re-hashed at the current work factor", { username });
        return { session, rehashedPassword };
      } catch (error) {
        // The person is signed in; the next sign-in tries again.
        logger.warn("auth", "could not re-hash a credential", { username, message: messageOf(error) });
        return { session };
      }
    },

    signOut: (): Promise<void> => inTurn(() => endSession("user signed out")),

    readSession: (): Promise<SessionInfo | null> => inTurn(() => restore().then(currentInfo)),

    /** `user` is the signed-in user as the page's database has them now, and replaces the one from the sign-in. */
    confirmSession: (user?: SessionUser): Promise<SessionInfo | null> =>
      inTurn(async () => {
        await restore();
        if (current && user?.userId === current.user.userId && !isDeepStrictEqual(user, current.user)) {
          await beginSession({ ...current, user });
        }
        if (cancelGrace) logger.info("auth", "restored session confirmed against the database");
        stopGrace();
        announceUser();
        return currentInfo();
      }),

    /** Without a store id, the session has no active store. */
    setActiveStore: (storeId?: string): Promise<SessionInfo | null> =>
      changeSession((session) => ({ ...session, activeStoreId: storeId })),

    clearMustChangePassword: (): Promise<SessionInfo | null> =>
      changeSession((session) => ({ ...session, mustChangePassword: false })),

    /** Returns the new hash; the page stores it. */
    async changeOwnPassword(request: AcceptedRequestOf<"auth:change-password">): Promise<string> {
      if (!current) throw appError("NOT_AUTHENTICATED", "Sign in before changing your password.");
      const { username } = current.user;
      if (!(await passwords.verifyPassword(request.currentPassword, request.passwordHash))) {
        logger.warn("auth", "password change refused: current password did not match", { username });
        throw appError("NOT_AUTHENTICATED", "Your current password is not correct.");
      }
      const passwordHash = await passwords.hashPassword(request.newPassword);
      logger.info("auth", "password changed", { username });
      return passwordHash;
    },

    /** Verifies a second person's password, for an approval or a clock-in. Does not change the session. */
    async verifyApprover(password: string, passwordHash: string): Promise<boolean> {
      if (!password || !passwordHash) return false;
      const ok = await passwords.verifyPassword(password, passwordHash);
      if (!ok) logger.warn("auth", "approver check refused");
      return ok;
    },

    async hashPasswordForStorage(password: string): Promise<string> {
      if (!current) throw appError("NOT_AUTHENTICATED", "Sign in before setting a password.");
      return passwords.hashPassword(password);
    },

    async hashPasswordForBootstrap(password: string): Promise<string> {
      if (!isDevBootstrapEnabled) {
        throw appError(
          "NOT_AUTHENTICATED",
          "Bootstrap password hashing is available only on a development build with KORVANEST_DEV_PROVISION=1.",
        );
      }
      logger.warn("dev", "\u26a0\ufe0f bootstrap password hashed without a session", {
        reason: "KORVANEST_DEV_PROVISION=1 on an unpackaged build",
      });
      return passwords.hashPassword(password);
    },
  };
}

function assertStoreInScope(user: SessionUser, storeId: string): void {
  if (opensEveryStore(user) || user.storeIds.includes(storeId)) return;
  const { username, role } = user;
  logger.warn("auth", "refused a session scoped to a store outside the user’s assignment", { username, role, storeId });
  throw appError("STORE_OUT_OF_SCOPE", "You are not assigned to that store.", { storeId });
}

/** A role that this build does not know gets no brand-wide access. */
const opensEveryStore = ({ role }: SessionUser): boolean =>
  Object.hasOwn(USER_ROLES, role) && hasBrandWideStoreAccess(role as UserRole);

const toSessionInfo = ({ user, signedInAt, activeStoreId, mustChangePassword }: SessionRecord): SessionInfo => ({
  user,
  signedInAt,
  ...(activeStoreId && { activeStoreId }),
  mustChangePassword,
});
