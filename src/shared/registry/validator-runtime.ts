/** The helpers that the compiled validators call, and the type of the problems they report. */

export interface SchemaProblem {
  /** For example `/lines/0/amount`. Empty for the document itself. */
  readonly path: string;
  /** The member of the schema that the value breaks: `maxLength`, `required`. */
  readonly keyword: string;
  readonly params: Readonly<Record<string, unknown>>;
}

export function withProblem(
  problems: SchemaProblem[] | null,
  path: string,
  keyword: string,
  params: SchemaProblem["params"],
): SchemaProblem[] {
  const problem = { path, keyword, params };
  if (problems === null) return [problem];
  problems.push(problem);
  return problems;
}

const DAY = /^(\d{4})-(\d{2})-(\d{2})$/;
const TIME = /^(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d+)?(?:Z|[+-](?:[01]\d|2[0-3]):[0-5]\d)$/;
const DAYS_IN_MONTH = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** A day of the Gregorian calendar that exists, written `YYYY-MM-DD`. */
export function isDate(text: string): boolean {
  const parts = DAY.exec(text);
  if (!parts) return false;
  const [year, month, day] = [Number(parts[1]), Number(parts[2]), Number(parts[3])];
  const isLeapYear = year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0);
  const days = month === 2 && isLeapYear ? 29 : (DAYS_IN_MONTH[month - 1] ?? 0);
  return day >= 1 && day <= days;
}

/** An instant with its offset from UTC. Leap seconds are refused: nothing that reads these can parse one. */
export const isDateTime = (text: string): boolean =>
  text[10] === "T" && isDate(text.slice(0, 10)) && TIME.test(text.slice(11));

/** Returns the length as JSON Schema counts it: a surrogate pair is one character. */
export function characterCount(text: string): number {
  let count = text.length;
  for (let at = 0; at < text.length - 1; at++) {
    if ((text.charCodeAt(at) & 0xfc00) === 0xd800 && (text.charCodeAt(at + 1) & 0xfc00) === 0xdc00) {
      count--;
      at++;
    }
  }
  return count;
}
