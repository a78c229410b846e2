import { MAX_PRINT_TEXT, printJobSchema, type PrintJob } from "#bridge/print-job.ts";

/** Cutting one of these would print a wrong paper, so a job that exceeds their limits is refused instead. */
const NEVER_CUT: ReadonlySet<PropertyKey> = new Set([
  "documents",
  "lines",
  "pieces",
  "comingBack",
  "goingOut",
  "money",
]);

type Container = Record<PropertyKey, unknown>;

/**
 * Returns the job within the format's bounds, so that one overlong value does not refuse all of it: a text is cut with
 * an ellipsis, a list of details loses its end, a logo that is too large is left off. Codes, reference numbers and the
 * design's picture are never cut. Every job goes through here before `print:document`.
 */
export function fitPrintJob(job: PrintJob): PrintJob {
  const excesses = excessesOf(job);
  if (excesses.length === 0) return job;
  const fitted = structuredClone(job);
  const results = excesses.map(({ path, maximum }) => {
    const owner = path.slice(0, -1).reduce((value: Container, key) => value[key] as Container, fitted);
    return cut(owner, path.at(-1) ?? "", Number(maximum));
  });
  // The schema does not check the items of a list that is too long, so validate again after a cut.
  return results.includes(true) ? fitPrintJob(fitted) : fitted;
}

const excessesOf = (job: PrintJob) =>
  (printJobSchema.safeParse(job).error?.issues ?? []).filter((issue) => issue.code === "too_big");

/** Returns false if the value must not be cut. */
function cut(owner: Container, key: PropertyKey, maximum: number): boolean {
  const value = owner[key];
  if (key === "logoDataUrl") delete owner[key];
  else if (Array.isArray(value) && !NEVER_CUT.has(key)) owner[key] = value.slice(0, maximum);
  else if (typeof value === "string" && maximum === MAX_PRINT_TEXT) owner[key] = shorten(value);
  else return false;
  return true;
}

const HALF_A_CHARACTER = /[\uD800-\uDBFF]$/;
const shorten = (text: string) => `${text.slice(0, MAX_PRINT_TEXT - 1).replace(HALF_A_CHARACTER, "")}…`;
