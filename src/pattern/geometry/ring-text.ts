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

const CHUNK = 1 << 16;
/** More than a point and a closing "Z" ever take. */
const RESERVE = 128;
const chunk = new Uint8Array(CHUNK + RESERVE);
const decoder = new TextDecoder();

/** Closed polygons, each given as x0, y0, x1, y1 and so on. The text is that of `polyToPath`, joined by blanks. */
export function ringsToPath(rings: readonly (readonly number[])[]): string {
  let text = "";
  let end = 0;
  for (const ring of rings) {
    for (let i = 0; i < ring.length; i++) {
      if (end > CHUNK) {
        text += decoder.decode(chunk.subarray(0, end));
        end = 0;
      }
      if (i % 2 === 0) chunk[end++] = i === 0 ? MOVE : LINE;
      const hundredths = Math.round(ring[i]! * 100);
      end =
        hundredths >= 0 && hundredths < 1_000_000
          ? writeHundredths(chunk, end, hundredths | 0)
          : writeText(chunk, end, fmt(ring[i]!));
      chunk[end++] = BLANK;
    }
    if (ring.length === 0) continue;
    chunk[end++] = CLOSE;
    chunk[end++] = BLANK;
  }
  return end === 0 ? text : text + decoder.decode(chunk.subarray(0, end - 1));
}

/** Writes a number from 0 to 9999.99 as `fmt` does, and returns where it ends. */
function writeHundredths(bytes: Uint8Array, start: number, hundredths: number): number {
  let end = start;
  if (hundredths >= 100_000) bytes[end++] = ZERO + ((hundredths / 100_000) | 0);
  if (hundredths >= 10_000) bytes[end++] = ZERO + (((hundredths / 10_000) | 0) % 10);
  if (hundredths >= 1000) bytes[end++] = ZERO + (((hundredths / 1000) | 0) % 10);
  bytes[end++] = ZERO + (((hundredths / 100) | 0) % 10);
  if (hundredths % 100 === 0) return end;
  bytes[end++] = POINT;
  bytes[end++] = ZERO + (((hundredths / 10) | 0) % 10);
  if (hundredths % 10 !== 0) bytes[end++] = ZERO + (hundredths % 10);
  return end;
}

function writeText(bytes: Uint8Array, start: number, text: string): number {
  bytes.set(Array.from(text, codeOf), start);
  return start + text.length;
}
