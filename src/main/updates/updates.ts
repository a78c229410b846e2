import { basename } from "node:path";
import { coerce, gt } from "semver";
import type { UpdateState, UpdateStatus } from "#bridge/contract.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { fetchWhole, type Net } from "#main/net/fetch.ts";
import type { ShellRelease, ShellUpdater } from "#main/shell/shell.ts";
import { productVersionOf } from "#main/updates/program-version.ts";
import { digestOf, isSigned, UPDATE_SIGNATURE_EXTENSION } from "#main/updates/signature.ts";
import { HOUR_MS } from "#shared/constants/durations.ts";
import { appError, toAppError, type ErrorCode } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";

const FIRST_CHECK_DELAY_MS = 30_000;
const CHECK_INTERVAL_HOURS = 6;
const SIGNATURE_TIMEOUT_MS = 20_000;

interface UpdatesOptions extends Net {
  /** Absent when the program cannot be replaced, as in a working copy. */
  readonly updater: ShellUpdater | undefined;
  /** Returns the address of this edition's update feed, or rejects with the reason why there is none. */
  readonly resolveFeed: () => Promise<string>;
  readonly publicKeySpkiBase64: string;
  readonly appVersion: string;
  /** Resolves once the work that quitting must not interrupt is done. */
  readonly finishWork: () => Promise<void>;
  readonly push: typeof pushToRenderer;
}

interface VerifiedInstaller {
  readonly path: string;
  readonly artifact: string;
  readonly signature: Uint8Array;
}

type StatusFields = Pick<UpdateStatus, "availableVersion" | "progressPercent" | "failureCode">;

export type Updates = ReturnType<typeof createUpdates>;

/** Downloads newer versions of the program, and installs only those that the release key has signed. */
export function createUpdates(options: UpdatesOptions) {
  const { updater, clock, resolveFeed, publicKeySpkiBase64, appVersion, finishWork, push } = options;
  let status: UpdateStatus = { state: "idle", since: currentInstant() };
  let isBusy = false;
  let verified: VerifiedInstaller | null = null;
  let cancelTimer: (() => void) | null = null;

  function setStatus(state: UpdateState, fields: StatusFields = {}): void {
    const isNewState = state !== status.state;
    const { availableVersion, progressPercent, failureCode } = fields;
    if (
      !isNewState &&
      availableVersion === status.availableVersion &&
      progressPercent === status.progressPercent &&
      failureCode === status.failureCode
    ) {
      return;
    }
    status = { state, since: isNewState ? currentInstant() : status.since, ...fields };
    if (isNewState) {
      logger.info("update", "update state changed", { state, version: availableVersion, failureCode });
    }
    push("update:status", status);
  }

  /** Returns the status after the check, or at once while another check runs. */
  async function checkForUpdate(): Promise<UpdateStatus> {
    if (isBusy) return status;
    isBusy = true;
    try {
      if (!updater) {
        setStatus("unconfigured");
        return status;
      }
      const feedUrl = await resolveFeed().catch((error: unknown) => {
        const { code, category } = toAppError(error);
        if (category !== "configuration") throw error;
        setStatus("unconfigured", { failureCode: code });
        return null;
      });
      if (feedUrl !== null) await checkFeed(updater, feedUrl);
      return status;
    } finally {
      isBusy = false;
    }
  }

  async function checkFeed(platform: ShellUpdater, feedUrl: string): Promise<void> {
    let offered: { availableVersion?: string } = {};
    try {
      setStatus("checking");
      const release = await platform.check(feedUrl);
      if (!release) logger.warn("update", "the updater declined to check", { packaged: true });
      if (!release?.isNewer) {
        setStatus("unavailable");
        return;
      }
      offered = { availableVersion: release.version };
      setStatus("downloading", { ...offered, progressPercent: 0 });
      const files = await platform.download((percent) =>
        setStatus("downloading", { ...offered, progressPercent: Math.floor(percent) }),
      );
      const path = files.find((file) => file.toLowerCase().endsWith(".exe"));
      if (!path) {
        throw refusal(`The update download produced no installer to verify (got ${files.length} file(s)).`);
      }
      setStatus("verifying", offered);
      verified = await verifyInstaller(path, release, feedUrl);
      setStatus("ready", offered);
    } catch (error) {
      fail(error, "the update check failed", offered);
    }
  }

  function fail(error: unknown, message: string, offered: Pick<UpdateStatus, "availableVersion">): void {
    verified = null;
    const failureCode = codeOf(error);
    logger.error("update", message, { failureCode, detail: toAppError(error).message.slice(0, 300) });
    setStatus("failed", { ...offered, failureCode });
  }

  async function verifyInstaller(path: string, release: ShellRelease, feedUrl: string): Promise<VerifiedInstaller> {
    const digest = await digestOf(path);
    const sha512 = digest.toString("base64");
    const artifact = release.files.find((file) => file.sha512 === sha512)?.url ?? basename(path);
    const address = new URL(`${artifact}${UPDATE_SIGNATURE_EXTENSION}`, feedUrl).href;
    const answer = await fetchWhole(options, address, {}, SIGNATURE_TIMEOUT_MS);
    if (!answer.ok) {
      throw refusal(
        `The signature for ${artifact} could not be fetched (HTTP ${answer.status}). If the update host is IIS, check that the '.sig' extension has a MIME mapping — it 404s otherwise.`,
      );
    }
    const installer = { path, artifact, signature: Buffer.from(answer.text.trim(), "base64") };
    assertSigned(installer, digest);
    logger.info("update", "the downloaded installer matched the release key", { artifact, version: release.version });
    await assertNewer(installer);
    return installer;
  }

  function assertSigned({ artifact, signature }: VerifiedInstaller, digest: Uint8Array): void {
    if (isSigned(digest, signature, publicKeySpkiBase64)) return;
    throw refusal(
      `${artifact} downloaded cleanly but is not signed by this application's release key. The file on the update host is not the one that was published — do not retry; inspect the server.`,
    );
  }

  /**
   * The release's description is not signed, so it could offer an older installer as new. That version could not open
   * the till's data.
   */
  async function assertNewer({ path, artifact }: VerifiedInstaller): Promise<void> {
    const version = coerce(await productVersionOf(path), { includePrerelease: true });
    if (version && gt(version, appVersion)) return;
    throw refusal(
      `${artifact} is version ${version?.version ?? "(unknown)"}, which is not newer than this till's ${appVersion}. The update host describes it wrongly — do not retry; inspect the server.`,
    );
  }

  /** Checks the current state, so that a button rendered before a later failed check installs nothing. */
  async function installUpdate(): Promise<void> {
    if (!updater || !verified || isBusy || status.state !== "ready") {
      throw appError("STATE_CONFLICT", `There is no verified update to install (state: ${status.state}).`, {
        collection: "update",
        invariant: "a verified installer must exist before installing",
      });
    }
    const { availableVersion } = status;
    isBusy = true;
    try {
      // Wait here, not while quitting: the installer starts first, and kills the till if it still runs seconds later.
      await finishWork();
      // Verified again, because the file may have been on disk for hours.
      assertSigned(verified, await digestOf(verified.path));
      logger.info("update", "installing a verified update and restarting", {
        version: availableVersion ?? "unknown",
        installer: basename(verified.path),
      });
      await updater.install(verified.path);
    } catch (error) {
      fail(error, "the update could not be installed", { ...(availableVersion && { availableVersion }) });
      throw error;
    } finally {
      isBusy = false;
    }
  }

  // ── The timer ──────────────────────────────────────────────────────────────

  function armTimer(ms: number): void {
    cancelTimer = clock.after(ms, () => void checkInTurn());
  }

  async function checkInTurn(): Promise<void> {
    try {
      await checkForUpdate();
    } catch (error) {
      logger.error("update", "the update check tick failed", { detail: reasonOf(error) });
    }
    if (cancelTimer) armTimer(CHECK_INTERVAL_HOURS * HOUR_MS);
  }

  return {
    checkForUpdate,
    installUpdate,
    currentUpdateStatus: (): UpdateStatus => status,
    startUpdateChecker(): void {
      armTimer(FIRST_CHECK_DELAY_MS);
      logger.info("update", "update checker started", {
        firstCheckInSeconds: FIRST_CHECK_DELAY_MS / 1000,
        thenEveryHours: CHECK_INTERVAL_HOURS,
      });
    },
    stopUpdateChecker(): void {
      cancelTimer?.();
      cancelTimer = null;
    },
  };
}

const refusal = (message: string) => appError("UPDATE_VERIFICATION_FAILED", message, { provider: "update" });

/** The platform's updater throws errors with a message but no code. */
function codeOf(error: unknown): ErrorCode {
  const { code } = toAppError(error);
  if (code !== "INTERNAL_ERROR") return code;
  const reason = reasonOf(error);
  if (/ENOTFOUND|ECONNREFUSED|ECONNRESET|EAI_AGAIN|getaddrinfo|net::|ERR_INTERNET/i.test(reason)) {
    return "NETWORK_UNAVAILABLE";
  }
  return /ETIMEDOUT|timed out|timedout/i.test(reason) ? "TIMEOUT" : code;
}
