import { logger } from "#main/log/logger.ts";
import { MINUTE_MS } from "#shared/constants/durations.ts";
import {
  type ClockReading,
  countFrom,
  currentTime,
  isSameTime,
  isToldByClockAlone,
  mayBeAheadOf,
  readClock,
  resumeFrom,
  timeByClock,
  timeByRunning,
} from "#shared/utils/current-time.ts";

/** For how long head office must keep to a time that nothing here bears out. */
const PATIENCE_MS = 5 * MINUTE_MS;
/** The same while only the clock has told the time since the start. That is usually over before anybody has signed in. */
const PATIENCE_WITH_CLOCK_MS = 1000;

interface TillTime {
  /** Absent until head office or a person has told the time once. */
  readonly clockReading?: ClockReading;
  /** This computer lost its clock while the till was off, and nobody has told the time since. */
  readonly isTimeLost?: true;
}

/** Decides what time it is. `README.md` has the rule. */
export function createTillTime() {
  let isLost = false;
  /** Only a person has told the time, who may be wrong. */
  let isPersonsWord = false;
  /** What head office said when it first contradicted the till, and how long this program had run then. */
  let objection: { readonly time: number; readonly runningMs: number } | undefined;

  function setTime(time: number): void {
    const movedMs = time - currentTime();
    if (!isSameTime(movedMs, 0)) logger.warn("device", "the till's time was corrected", { movedMs });
    countFrom({ time, clock: readClock().clock });
    isLost = false;
    isPersonsWord = false;
    objection = undefined;
  }

  return {
    hearPerson(told: number): void {
      setTime(told);
      isPersonsWord = true;
    },

    /** Continues from what was saved before the till was off. */
    resume(saved: ClockReading): void {
      isLost = !resumeFrom(saved);
      if (isLost) logger.warn("device", "this computer has lost its clock", { ...readClock() });
    },

    read(): TillTime {
      if (timeByRunning() === undefined) return {};
      const isClockWrong = timeByClock() === undefined;
      // Somebody may have set this computer's clock.
      isLost &&= isClockWrong;
      // Or set it back. What it is wrong by is remembered, because only the clock runs on while the computer sleeps.
      if (isClockWrong && !isLost) countFrom(readClock());
      return { clockReading: readClock(), ...(isLost && { isTimeLost: true }) };
    },

    /** Returns whether the till's time now agrees. */
    hearHeadOffice(told: number): boolean {
      const runningMs = performance.now();
      const { time, clock } = readClock();
      const counted = timeByRunning();
      const borneOut = [time, clock, counted].find((one) => one !== undefined && isSameTime(one, told));
      if (borneOut !== undefined || counted === undefined || isLost || isPersonsWord || mayBeAheadOf(told)) {
        setTime(borneOut ?? told);
        return true;
      }
      if (!objection || !isSameTime(told, objection.time + runningMs - objection.runningMs)) {
        objection = { time: told, runningMs };
      }
      const patienceMs = isToldByClockAlone() ? PATIENCE_WITH_CLOCK_MS : PATIENCE_MS;
      if (runningMs - objection.runningMs < patienceMs) return false;
      setTime(told);
      return true;
    },
  };
}
