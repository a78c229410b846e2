/*
 * Holds who is signed in on this page and keeps that in step with the host and with the live user
 * document. #setSession puts a session into the state and points the watch at its user; #onPerson
 * then refreshes that user or signs them out. Restoring, signing in, signing out and session
 * updates pass through one queue, so each starts from the result of the one before. Without a call
 * to start, no earlier session is restored and neither user nor roles are followed.
 */
import { BehaviorSubject, EMPTY, type Subscription, switchMap } from "rxjs";
import type { SessionInfo, SessionUser, TerminalInfo } from "#bridge/contract.ts";
import { invoke, log } from "#bridge/page/client.ts";
import { canAccessStore } from "#shared/business/access/capability-checks.ts";
import type { RoleConfig } from "#shared/collections/role-config/role-config.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { hasBrandWideStoreAccess, isDesignerRole } from "#shared/constants/roles.ts";
import { appError, toAppError } from "#shared/errors.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { asUserId, nowAsDateString } from "#ui/db/ids.ts";
import { findCredentialForUser, findUserById } from "#ui/db/readers.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { findUserByUsername } from "#ui/session/people.ts";
import { isQuickSwitchEnabled, mayTakeOverTill } from "#ui/session/reach.ts";
import type { SessionValue } from "#ui/session/session-value.ts";

interface SessionState extends Pick<SessionValue, "status" | "session" | "user" | "dismissed" | "roleConfigs"> {
  /** Set when the live read of the user or the roles has failed. The old values must then not be used. */
  readonly failure?: unknown;
}

/**
 * Leaves out dismissed and roleConfigs, so setting this keeps both: the name can still be shown,
 * and the roles need no second load.
 */
const SIGNED_OUT = { status: "signed-out", session: null, user: null } as const;

/**
 * The page's side of the session. Users are read here, from the local database. The host checks passwords, with a
 * secret that never reaches the page, and keeps the session across restarts.
 */
export class TillSession {
  readonly #database: TillDatabase;
  readonly #terminal: TerminalInfo;
  /** The user whose document is subscribed to. */
  readonly #personId = new BehaviorSubject<string | undefined>(undefined);
  readonly #state = watchedValue<SessionState>({ ...SIGNED_OUT, status: "restoring", roleConfigs: [] });
  /** Sign-ins and sign-outs run one at a time, so that page and host always agree on who is signed in. */
  readonly #inTurn = createQueue();

  constructor(database: TillDatabase, terminal: TerminalInfo) {
    this.#database = database;
    this.#terminal = terminal;
  }

  /**
   * This field and the next must stay below #state, because fields are set from top to bottom.
   */
  readonly current = this.#state.get;

  readonly subscribe = this.#state.subscribe;

  /** Restores the previous run's session and subscribes to its user. Returns the unsubscribe function. */
  start(): () => void {
    const subscriptions = [this.#followPerson(), this.#followRoles()];
    let isOver = false;
    // Takes the first turn, so a sign-in made during the restore waits for its outcome.
    void this.#inTurn(() => this.#restore(() => isOver));
    return () => {
      // A restore under way cannot be called off. It asks for this flag after its waits and then
      // leaves the state alone.
      isOver = true;
      for (const subscription of subscriptions) subscription.unsubscribe();
    };
  }

  async signIn(username: string, password: string): Promise<void> {
    const { brandId, deviceCode } = this.#terminal;
    if (!brandId) {
      throw appError(
        "DEVICE_NOT_REGISTERED",
        "This terminal has not been paired with a brand, so it cannot sign anyone in.",
        { deviceId: deviceCode },
      );
    }
    // Imported here, so that the start does not load the library of input schemas.
    const { authenticateSchema } = await import("#shared/inputs/sign-in.ts");
    const { data, error } = authenticateSchema.safeParse({ username, password });
    if (error) throw toAppError(error);
    const person = await findUserByUsername(this.#database, brandId, data.username);
    await this.#inTurn(() => this.#begin(person, data.password));
  }

  async switchStaff(userId: string, password: string): Promise<"ok" | "credentials"> {
    const { session } = this.current();
    const { brandId } = this.#terminal;
    // A session whose store is not chosen yet cannot be switched either, since the new person
    // takes over that store.
    if (!session?.activeStoreId || !brandId) {
      throw appError("NOT_AUTHENTICATED", "Nobody is signed in to this till, so there is nobody to switch from.");
    }
    const brand = await this.#database.brands.get(brandId);
    if (!isQuickSwitchEnabled(brand)) {
      throw appError("VALIDATION_FAILED", "Quick staff switch is not on for this brand.", {
        field: "quickSwitchEnabled",
        constraint: "quick_switch_not_enabled",
      });
    }
    const from = session.user.userId;
    if (userId === from) return "ok";

    const store = await this.#database.stores.get(session.activeStoreId);
    const person = await findUserById(this.#database, userId);
    if (!store || !person || person.deletedAt !== "" || !mayTakeOverTill(person, store)) {
      // The caller gets the same answer in all these cases; only the log tells whether the person
      // is known.
      log.warn("auth", "staff switch refused", { reason: person ? "not at this branch" : "unknown" });
      return "credentials";
    }
    try {
      // A refusal is thrown before the session is replaced, so the present user simply goes on.
      await this.#inTurn(() => this.#begin(person, password, store.id));
    } catch (error) {
      // Other failures, such as a database read that fails, say nothing about the password and go
      // on to the caller.
      if (toAppError(error).primary.code === "NOT_AUTHENTICATED") return "credentials";
      throw error;
    }
    log.info("auth", "staff switched", { from, to: userId });
    return "ok";
  }

  /**
   * The id is read now, not when the turn comes. If a switch to somebody else is ahead in the
   * queue, this sign-out then finds a different id and leaves the new person signed in.
   */
  signOut(): Promise<void> {
    return this.#end("user signed out", this.current().session?.user.userId);
  }

  setActiveStore(storeId?: string): Promise<void> {
    return this.#update(() => invoke("auth:set-active-store", { ...(storeId && { storeId }) }));
  }

  markPasswordChanged(): Promise<void> {
    return this.#update(() => invoke("auth:password-changed"));
  }

  async #restore(isOver: () => boolean): Promise<void> {
    try {
      const kept = await invoke("auth:get-session");
      const person = kept && (await findUserById(this.#database, kept.user.userId));
      if (isOver()) return;
      if (!kept) {
        this.#setSession(null, null);
      } else if (person && this.#mayWorkHere(person, kept)) {
        // The host gets the person's present role and stores before the page counts as signed in.
        // If it answers null, having no session any more, the page ends up signed out.
        const session = await invoke("auth:confirm-session", { user: sessionUserOf(person) });
        if (!isOver()) this.#setSession(session, person);
      } else {
        log.warn("auth", "restored session belongs to an account that is no longer valid", {
          userId: kept.user.userId,
          found: person !== undefined,
          active: person?.active,
        });
        // Without their record nobody was dismissed: the till's data was lost, or restored from before they came.
        await this.#endNow("account no longer valid", person?.name);
      }
    } catch (error) {
      if (isOver()) return;
      log.error("auth", "could not restore a session", { code: toAppError(error).code });
      // Without this the page would stay at "restoring".
      this.#setSession(null, null);
    }
  }

  /**
   * Must run inside a turn, and with a person who is not removed: it checks the account and the
   * role but not deletedAt, which signIn covers by its query and switchStaff by its own test. Each
   * refusal comes before #setSession, so a failed attempt leaves the earlier session as it was.
   */
  async #begin(person: User | undefined, password: string, activeStoreId?: string): Promise<void> {
    if (!person?.active) throw refused(person ? "inactive" : "unknown");
    if (isDesignerRole(person.role)) throw refused("artisan");
    const credential = await findCredentialForUser(this.#database, person.id);
    if (!credential) throw refused("no credential");
    const { id, role, name } = person;
    const { passwordHash, mustChangePassword } = credential;
    const { session, rehashedPassword } = await invoke("auth:sign-in", {
      password,
      passwordHash,
      user: sessionUserOf(person),
      ...(activeStoreId && { activeStoreId }),
      ...(mustChangePassword !== undefined && { mustChangePassword }),
    });
    this.#setSession(session, person);

    // The user is signed in by now, so a failure below is only logged.
    const actor = { userId: asUserId(id), name };
    // Head office does not accept a password of these accounts from a till.
    if (rehashedPassword && !hasBrandWideStoreAccess(role)) {
      await attempt("could not store a re-hashed credential", async () => {
        const { user_credentials } = this.#database;
        await patchWithAudit(user_credentials, credential.id, renewedHash(passwordHash, rehashedPassword), actor);
        log.info("auth", "stored credential re-hashed at the current work factor");
      });
    }
    await attempt("could not record lastLoginAt", () =>
      patchWithAudit(this.#database.users, id, { lastLoginAt: nowAsDateString() }, actor),
    );
  }

  /** Signs this user out, unless another user has taken over meanwhile. */
  #end(reason: string, userId: string | undefined, dismissed?: string): Promise<void> {
    return this.#inTurn(async () => {
      const { session } = this.current();
      if (session && session.user.userId === userId) await this.#endNow(reason, dismissed);
    });
  }

  /**
   * For callers that already hold a turn. #restore runs in the queue, so if it awaited #end
   * instead, each would wait for the other.
   */
  async #endNow(reason: string, dismissed?: string): Promise<void> {
    try {
      await invoke("auth:sign-out");
    } catch (error) {
      // Only logged: the page still signs the user out below.
      log.error("auth", "sign-out failed in main", { reason: toAppError(error).code });
    }
    this.#setSession(null, null);
    // Set also when undefined, because #setSession leaves an earlier name in place when it signs
    // out.
    this.#set({ dismissed });
    log.info("auth", "session ended", { reason });
  }

  #update(ask: () => Promise<SessionInfo | null>): Promise<void> {
    return this.#inTurn(async () => {
      const session = await ask();
      // The user is read after the answer, so a document that arrived during the wait is kept. A
      // null session clears the user as well.
      this.#setSession(session, session && this.current().user);
    });
  }

  #followPerson(): Subscription {
    // Drops the former person's watch as soon as the id changes. With nobody signed in nothing is
    // watched, but the stream of ids stays open for the next one.
    return this.#personId
      .pipe(switchMap((id) => (id === undefined ? EMPTY : this.#database.users.get$(id))))
      .subscribe({
        next: (person) => this.#onPerson(person),
        error: (error: unknown) => this.#fail("the signed-in account could no longer be watched", error),
      });
  }

  #onPerson(person: User | undefined): void {
    const { session } = this.current();
    if (!session) return;
    const { userId, name } = session.user;
    if (!person) {
      // Queued, because a sign-in may be under way. The name comes from the session, as there is
      // no document left to read it from.
      void this.#end("user record disappeared", userId, name);
    } else if (this.#mayWorkHere(person, session)) {
      this.#set({ user: person });
      const user = sessionUserOf(person);
      // Changes that touch none of the session's fields end here. Recording lastLoginAt is one of
      // them, while a cashier who becomes a store_manager goes on to the host.
      if (sameJson(user, session.user)) return;
      // The host decides by the role who may open the developer tools.
      void attempt("could not tell the host of the changed account", () =>
        this.#update(() => invoke("auth:confirm-session", { user })),
      );
    } else {
      log.warn("auth", "the signed-in account was deactivated; signing out", { userId });
      void this.#end("account deactivated", userId, name);
    }
  }

  #followRoles(): Subscription {
    const { brandId } = this.#terminal;
    // An unpaired terminal has no brand to read for, so roleConfigs stays the empty list.
    const roles$ = brandId
      ? this.#database.role_configs.find({
          selector: { deletedAt: "", brandId },
          index: ["deletedAt", "brandId", "role"],
        }).$
      : EMPTY;
    return roles$.subscribe({
      next: (roleConfigs: readonly RoleConfig[]) => this.#set({ roleConfigs }),
      error: (error: unknown) => this.#fail("the role overrides could no longer be watched", error),
    });
  }

  /** A user who is removed from the store, or becomes an artisan, loses access just like one who is deactivated. */
  #mayWorkHere(person: User, { activeStoreId }: SessionInfo): boolean {
    // The terminal's own store goes first, and the session's is used only if the terminal has
    // none. A terminal paired with s checks s, even if the session names another store.
    const { brandId, storeId = activeStoreId } = this.#terminal;
    const isAccountOpen = person.active && person.deletedAt === "" && !isDesignerRole(person.role);
    // Until both a brand and a store are known there is no place to check, so the account alone
    // decides.
    return isAccountOpen && (!brandId || !storeId || canAccessStore(person, storeId, brandId));
  }

  #setSession(session: SessionInfo | null, user: User | null): void {
    this.#set(session ? { status: "signed-in", session, user, dismissed: undefined } : SIGNED_OUT);
    const userId = session?.user.userId;
    // Comes after the state, because the watch may report at once and #onPerson compares the
    // person with the session held there. An unchanged id is not sent again, so choosing a store
    // does not restart the watch.
    if (userId !== this.#personId.value) this.#personId.next(userId);
  }

  #fail(message: string, failure: unknown): void {
    log.error("auth", message, { code: toAppError(failure).code });
    this.#set({ failure });
  }

  /**
   * Fields that are left out keep their value, while one given as undefined is cleared.
   */
  #set(changes: Partial<SessionState>): void {
    this.#state.set({ ...this.current(), ...changes });
  }
}

/**
 * Signing in, restoring and following the person share this one shape, so #onPerson can compare it
 * with the session's user to see whether the host must be told.
 */
const sessionUserOf = ({ id, brandId, storeIds, role, name, username }: User): SessionUser => ({
  userId: id,
  ...(brandId && { brandId }),
  storeIds: [...storeIds],
  role,
  name,
  username,
});

/** The same error for every reason, so that it does not reveal which usernames exist. */
function refused(reason: string) {
  log.warn("auth", "sign-in refused", { reason });
  return appError("NOT_AUTHENTICATED", "That username or password is not correct.");
}

/**
 * Guards against a password that changes between the check and the write. If the host checked hash
 * A and the record still holds A, it becomes the renewed one; if it holds B by then, this throws,
 * and B stays.
 */
const renewedHash =
  (checked: string, renewed: string) =>
  ({ passwordHash }: { readonly passwordHash: string }) => {
    if (passwordHash === checked) return { passwordHash: renewed };
    throw appError("WRITE_CONFLICT", "The password was changed while it was being checked.");
  };

/**
 * Turns a failure into a warning, so that it does not undo a sign-in that has succeeded. #onPerson
 * does not await this, and a rejection there would go unhandled.
 */
async function attempt(warning: string, write: () => Promise<unknown>): Promise<void> {
  try {
    await write();
  } catch (error) {
    log.warn("auth", warning, { code: toAppError(error).code });
  }
}
