import type { AnswerOf } from "#bridge/contract.ts";
import { issuedNumbersKey, requireIdentity } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { MAX_COUNT } from "#shared/constants/field-limits.ts";
import type { DeviceCounterName } from "#shared/device-counters.ts";
import { appError } from "#shared/errors.ts";

export type IssuedNumbers = ReturnType<typeof createIssuedNumbers>;

/**
 * Issues the numbers that people see. The device document can move backwards (a pull replaces it, a restore rolls it
 * back), so the highest number issued is also kept here, and is flushed to disk before the host returns it. A crash can
 * leave a gap, but never a repeat.
 */
export function createIssuedNumbers(record: TerminalRecord) {
  return {
    async reserveIssuedNumber(
      counter: DeviceCounterName,
      deviceCode: string,
      floor: number,
    ): Promise<AnswerOf<"terminal:reserve-number">> {
      let answer = { number: 0, recorded: 0 };
      await record.mutateTerminalConfig((config) => {
        const key = issuedNumbersKey(requireIdentity(config).brandId, deviceCode);
        const issued = config.issuedNumbers?.[key];
        const recorded = issued?.[counter] ?? 0;
        answer = { number: Math.max(recorded, floor) + 1, recorded };
        if (answer.number > MAX_COUNT) {
          throw appError(
            "VALIDATION_FAILED",
            `Device code ${deviceCode} has no number left for ${counter}: a document holds at most ${MAX_COUNT}.`,
            { field: "floor", constraint: "number-range" },
          );
        }
        return {
          ...config,
          issuedNumbers: { ...config.issuedNumbers, [key]: { ...issued, [counter]: answer.number } },
        };
      });
      return answer;
    },
  };
}
