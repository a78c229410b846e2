import { MAX_TAPPE_COORDINATE, MAX_TAPPE_PATH_LENGTH } from "#shared/constants/patterns.ts";

interface PathProblem {
  readonly reason: string;
  /** The index of the character concerned. */
  readonly at: number;
}

/** How many numbers make up one point of each command. */
const ARGS_PER_COMMAND = { M: 2, L: 2, C: 6, Z: 0 } as const;
type Command = keyof typeof ARGS_PER_COMMAND;

/**
 * Returns the first problem in a pattern path, which may use only absolute M, L, C and Z. Traced tiles have up to a
 * million characters, so the text is scanned once, without regular expressions.
 */
export function tappePathProblem(path: unknown): PathProblem | undefined {
  if (typeof path !== "string") return { reason: "Path data must be text.", at: 0 };
  if (path === "") return { reason: "Path data is empty.", at: 0 };
  if (path.length > MAX_TAPPE_PATH_LENGTH) {
    return { reason: `A path may be at most ${MAX_TAPPE_PATH_LENGTH} characters.`, at: MAX_TAPPE_PATH_LENGTH };
  }

  let command: Command | undefined;
  let numbers = 0;
  let at = 0;
  while (at < path.length) {
    const character = path.charAt(at);
    if (isSeparator(character)) {
      at += 1;
    } else if (isCommand(character)) {
      const unfinished = pointProblem(command, numbers, at);
      if (unfinished) return unfinished;
      if (command === undefined && character !== "M") return { reason: "A path must start with M.", at };
      command = character;
      numbers = 0;
      at += 1;
    } else {
      const end = endOfNumber(path, at);
      if (typeof end !== "number") return end;
      if (!(Math.abs(Number(path.slice(at, end))) <= MAX_TAPPE_COORDINATE)) {
        return { reason: "A coordinate is out of range.", at };
      }
      if (command === undefined) return { reason: "A path must start with M.", at };
      if (command === "Z") return { reason: "Z takes no numbers.", at };
      numbers += 1;
      at = end;
    }
  }
  if (command === undefined) return { reason: "Path data has no commands.", at: 0 };
  return pointProblem(command, numbers, path.length);
}

const isSeparator = (character: string): boolean =>
  character === " " || character === "," || character === "\n" || character === "\t" || character === "\r";

const isCommand = (character: string): character is Command =>
  character === "M" || character === "L" || character === "C" || character === "Z";

function pointProblem(command: Command | undefined, numbers: number, at: number): PathProblem | undefined {
  if (command === undefined || command === "Z") return undefined;
  const size = ARGS_PER_COMMAND[command];
  return numbers > 0 && numbers % size === 0
    ? undefined
    : { reason: `${command} needs ${size} numbers per point.`, at };
}

/** Where the number that begins at `start` ends. The next one may follow without a separator, as in `1-2` or `.5.5`. */
function endOfNumber(path: string, start: number): number | PathProblem {
  let end = isSign(path.charCodeAt(start)) ? start + 1 : start;
  const firstDigit = end;
  end = skipDigits(path, end);
  let digits = end - firstDigit;
  if (path.charCodeAt(end) === POINT) {
    const fraction = end + 1;
    end = skipDigits(path, fraction);
    digits += end - fraction;
  }
  if (digits === 0) {
    const character = String.fromCodePoint(path.codePointAt(start) ?? 0);
    return {
      reason: `Unexpected character "${character}" — only absolute M, L, C, Z and numbers are allowed.`,
      at: start,
    };
  }
  const exponent = path.charCodeAt(end);
  if (exponent === LOWER_E || exponent === UPPER_E) {
    const power = isSign(path.charCodeAt(end + 1)) ? end + 2 : end + 1;
    end = skipDigits(path, power);
    if (end === power) return { reason: "A number’s exponent has no digits.", at: start };
  }
  return end;
}

const [PLUS, MINUS, POINT, ZERO, NINE, UPPER_E, LOWER_E] = [43, 45, 46, 48, 57, 69, 101];

const isSign = (code: number): boolean => code === PLUS || code === MINUS;

function skipDigits(path: string, from: number): number {
  let at = from;
  while (path.charCodeAt(at) >= ZERO && path.charCodeAt(at) <= NINE) at += 1;
  return at;
}
