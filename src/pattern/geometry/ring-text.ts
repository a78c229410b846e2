// A traced tile on a curve comes to hundreds of thousands of points. Their text is written as bytes, since making
// and collecting a string for each number takes longer than the whole drawing.
import { fmt } from "#pattern/geometry/path-data.ts";

const codeOf = (character: string): number => character.charCodeAt(0);
const MOVE = codeOf("M");
const LINE = codeOf("L");
const CLOSE = codeOf("Z");
const BLANK = codeOf(" ");
const POINT = codeOf(".");
const ZERO = codeOf("0");

const buffer = new Uint8Array(1 << 16);
/** More than a point and a closing "Z" ever take. */
const RESERVE = 128;
const decoder = new TextDecoder();

/** Closed polygons, each given as x0, y0, x1, y1 and so on. The text is that of `polyToPath`, joined by blanks. */
export function ringsToPath(rings: readonly (readonly number[])[]): string {
  let text = "";
  let end = 0;
  for (const ring of rings) {
    for (let i = 0; i < ring.length; i += 2) {
      if (end > buffer.length - RESERVE) {
        text += decoder.decode(buffer.subarray(0, end));
        end = 0;
      }
      buffer[end++] = i === 0 ? MOVE : LINE;
      end = writeNumber(ring[i]!, end);
      buffer[end++] = BLANK;
      end = writeNumber(ring[i + 1]!, end);
      buffer[end++] = BLANK;
    }
    if (ring.length === 0) continue;
    buffer[end++] = CLOSE;
    buffer[end++] = BLANK;
  }
  return end === 0 ? text : text + decoder.decode(buffer.subarray(0, end - 1));
}

/** Writes what `fmt` returns, and returns where it ends. */
function writeNumber(value: number, start: number): number {
  let end = start;
  if (!(value >= 0 && value < 1e6)) {
    for (const character of fmt(value)) buffer[end++] = codeOf(character);
    return end;
  }
  const hundredths = Math.round(value * 100) | 0;
  const whole = (hundredths / 100) | 0;
  const fraction = hundredths - whole * 100;
  for (let bound = 10; bound <= whole; bound *= 10) end++;
  for (let at = end++, rest = whole; at >= start; at--, rest = (rest / 10) | 0) buffer[at] = ZERO + (rest % 10);
  if (fraction === 0) return end;
  buffer[end++] = POINT;
  buffer[end++] = ZERO + ((fraction / 10) | 0);
  if (fraction % 10 !== 0) buffer[end++] = ZERO + (fraction % 10);
  return end;
}
