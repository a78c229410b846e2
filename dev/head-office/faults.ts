import { ERROR_CODES, type ErrorCode } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

const where = {
  /** Only requests whose path begins like this. */
  path: z.string().optional(),
  /** How many requests it affects. Without it, all of them until the faults are cleared. */
  times: z.int().positive().optional(),
};
const code = z.enum(keysOf(ERROR_CODES) as readonly [ErrorCode, ...ErrorCode[]]);

const faultSchema = z.discriminatedUnion("kind", [
  /** The connection breaks before the request is read. */
  z.object({ kind: z.literal("gone"), ...where }),
  /** The request is carried out, but its response never arrives. */
  z.object({ kind: z.literal("answer-lost"), ...where }),
  /** A response, or a frame of the event stream, is delayed by `ms`. */
  z.object({ kind: z.literal("slow"), ms: z.int().positive(), ...where }),
  /** The request is refused with this error code. */
  z.object({ kind: z.literal("refuse"), code, ...where }),
  /** The request is refused by a proxy, without an error body. */
  z.object({ kind: z.literal("proxy-error"), status: z.int().min(400).max(599), ...where }),
  /** Rows of a push are refused. Each row counts against `times`. */
  z.object({ kind: z.literal("refuse-row"), code, collection: z.string().optional(), ...where }),
  /** The answer's date is wrong by `ms`. */
  z.object({ kind: z.literal("wrong-clock"), ms: z.int(), ...where }),
  /** The event stream opens and sends nothing. */
  z.object({ kind: z.literal("silent-stream"), ...where }),
]);
export type Fault = z.output<typeof faultSchema>;
export const faultsSchema = z.array(faultSchema);

export type Faults = ReturnType<typeof createFaults>;

export function createFaults(initial: readonly Fault[]) {
  let active = [...initial];
  return {
    set: (faults: readonly Fault[]): void => void (active = [...faults]),
    list: (): readonly Fault[] => active,

    /** Returns the fault that applies here, if any, and counts it against its `times`. */
    trigger<K extends Fault["kind"]>(
      kind: K,
      path: string,
      collection?: string,
    ): Extract<Fault, { kind: K }> | undefined {
      const index = active.findIndex(
        (fault) =>
          fault.kind === kind &&
          path.startsWith(fault.path ?? "") &&
          (!("collection" in fault) || fault.collection === undefined || fault.collection === collection),
      );
      const fault = active[index];
      if (!fault) return undefined;
      if (fault.times === 1) active.splice(index, 1);
      else if (fault.times !== undefined) active[index] = { ...fault, times: fault.times - 1 };
      return fault as Extract<Fault, { kind: K }>;
    },
  };
}
