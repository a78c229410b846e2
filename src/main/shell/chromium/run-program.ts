import { spawn } from "node:child_process";

export interface ProgramEnd {
  readonly code: number;
  readonly output: string;
  readonly errors: string;
}

/** Runs one of the desktop's programs to its end, without a shell. Rejects when it isn't there. */
export function runProgram(program: string, args: readonly string[], input?: Uint8Array): Promise<ProgramEnd> {
  return new Promise((resolve, reject) => {
    // What it says is read, so it has to say it in one language.
    const child = spawn(program, args, { env: { ...process.env, LC_ALL: "C.UTF-8" } });
    const [output, errors]: [Buffer[], Buffer[]] = [[], []];
    child.stdout.on("data", (chunk: Buffer) => output.push(chunk));
    child.stderr.on("data", (chunk: Buffer) => errors.push(chunk));
    child.on("error", reject);
    child.on("close", (code) =>
      resolve({ code: code ?? -1, output: Buffer.concat(output).toString(), errors: Buffer.concat(errors).toString() }),
    );
    // A program that ends without reading says why itself.
    child.stdin.on("error", () => {});
    child.stdin.end(input);
  });
}

export const isMissing = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === "ENOENT";
