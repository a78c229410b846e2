import { createReadStream } from "node:fs";
import { buffer } from "node:stream/consumers";

/** An installer starts with its own small program. The packed files follow. */
const PROGRAM_BYTES = 4 * 1024 * 1024;

/** Returns the product version that Windows shows for a program file: a text in its resources, after its name. */
export async function productVersionOf(file: string): Promise<string | undefined> {
  const program = await buffer(createReadStream(file, { end: PROGRAM_BYTES - 1 }));
  return /ProductVersion\0+([^\0]+)/.exec(program.toString("utf16le"))?.[1];
}
