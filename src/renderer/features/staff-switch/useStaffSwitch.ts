/*
 * Holds the state of the hand-over dialog: who may take over, who is picked, the typed password
 * and the running attempt. `submit` first decides whether the open page can stay for the
 * colleague, and if not, goes through `leaveTypedWork`. Then `takeOver` calls `switchStaff`, and
 * on success announces the new user and closes the dialog. After a failure the dialog stays open
 * with an error and an empty password box.
 */
import { useState } from "react";
import { useLocation } from "react-router";
import { log } from "#bridge/page/client.ts";
import { can } from "#shared/business/access/capability-checks.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { leaveTypedWork } from "#ui/components/typed-work.ts";
import { findCredential$ } from "#ui/db/readers.ts";
import { announceSwitch } from "#ui/features/staff-switch/announce-switch.tsx";
import { type Candidate, type SwitchCandidates, switchCandidates$ } from "#ui/features/staff-switch/candidates.ts";
import { firstFailureText, useTolerantStream, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { mayStayAt } from "#ui/routes/navigation.ts";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useLanguage } from "#ui/strings/language.tsx";

export interface StaffSwitchModel {
  /** `undefined` while they load, and when they could not be read. */
  readonly candidates: SwitchCandidates | undefined;
  /**
   * Lets the view tell a failed read from one that is still loading, as `candidates` is
   * `undefined` in both.
   */
  readonly readFailure: string | undefined;
  readonly signedInId: string | undefined;
  /** Everybody but the person who is signed in. */
  readonly others: readonly Candidate[];
  readonly isOffline: boolean;
  /** The user who takes over. While `undefined`, the list is shown. */
  readonly picked: Candidate | undefined;
  readonly pick: (person: Candidate | undefined) => void;
  readonly password: string;
  readonly setPassword: (password: string) => void;
  readonly error: string | undefined;
  readonly isBusy: boolean;
  readonly submit: () => void;
  readonly close: () => void;
}

export function useStaffSwitch(onClose: () => void, preselectedId?: string): StaffSwitchModel {
  const { language, t } = useLanguage();
  const { database, terminal } = useBoot();
  const { session, user, roleConfigs, switchStaff } = useSession();
  const { pathname } = useLocation();
  const storeId = session?.activeStoreId;
  // Both ids are needed to read the candidates; until then there is no branch.
  const branch = terminal.brandId && storeId ? { brandId: terminal.brandId, storeId } : undefined;
  const read = useTolerantStreamState("switch staff candidates", switchCandidates$, branch && { ...branch, language });
  const candidates = read.value;
  const signedInId = user?.id;
  const others = [...(candidates?.branch ?? []), ...(candidates?.headOffice ?? [])].filter(
    ({ id }) => id !== signedInId,
  );

  const [picked, setPicked] = useState<Candidate>();
  // Set only until the first candidates arrive. It is cleared in the same step that picks the
  // person, so going back to the list later does not pick them again.
  const [expectedId, setExpectedId] = useState(preselectedId);
  if (expectedId && candidates) {
    setExpectedId(undefined);
    // Someone who is not among the others, such as the signed-in user, gives `undefined`, and the
    // list is shown.
    setPicked(others.find(({ id }) => id === expectedId));
  }
  // Known before the press. Read only then, the colleague would take over although the dialog was closed meanwhile.
  const credential = useTolerantStream("a colleague's credential", findCredential$, picked?.id);
  const [password, setPassword] = useState("");
  const { error, isBusy, run, forgetError } = useTask((failure) => {
    // Compared by identity with the one shared instance, so a mistyped password gets its own text
    // and is not logged as a fault.
    if (failure === WRONG_PASSWORD) return t.switchWrongPassword;
    log.warn("auth", "could not switch staff", { code: toAppError(failure).primary.code });
    return errorText(renderError(failure, t));
  });

  const takeOver = async (person: Candidate) => {
    const isDone = await run(async () => {
      // The refusal comes back as a value. Throwing it makes `run` treat the attempt as failed, so
      // the dialog stays open.
      if ((await switchStaff(person.id, password)) === "credentials") throw WRONG_PASSWORD;
    });
    if (isDone) {
      // The spread joins the brand and store ids with the zone and country code, which the
      // announcement needs for offering to clock in.
      announceSwitch(database, person, branch && candidates && { ...branch, ...candidates });
      onClose();
    } else setPassword("");
  };

  /**
   * Keeps the page as it is for a colleague who may open it too. Another would find it closed, and one with a temporary
   * password has to change that first.
   */
  function submit(person: Candidate) {
    // `active` can be fixed here because the candidates were already filtered by it.
    const colleague = { role: person.role, active: true };
    // Checked with the colleague's role at the active store and not with the signed-in user's
    // rights: a page that needs "customer.create" stays only if their role has it.
    const mayStay = mayStayAt(pathname, (capability) =>
      can(colleague, capability, { ...(storeId && { storeId }), configs: roleConfigs }),
    );
    if (mayStay && !credential?.mustChangePassword) void takeOver(person);
    else leaveTypedWork(() => void takeOver(person));
  }

  return {
    candidates,
    readFailure: firstFailureText(read, t),
    signedInId,
    others,
    isOffline: useReplication().connection.state !== "online",
    picked,
    // Emptying the password keeps what was typed for one person from being sent for another, and
    // the old error would not belong to the new person either.
    pick(person) {
      setPicked(person);
      setPassword("");
      forgetError();
    },
    password,
    setPassword,
    error,
    isBusy,
    // Does nothing while nobody is picked or the password is empty.
    submit: () => picked && password !== "" && submit(picked),
    close() {
      // Ignored during an attempt, whose result would otherwise arrive after the dialog had gone.
      if (!isBusy) onClose();
    },
  };
}

/**
 * Thrown and recognised as this one object; the message is not shown to the user.
 */
const WRONG_PASSWORD = new Error("A wrong password, or a person who may not work here.");
