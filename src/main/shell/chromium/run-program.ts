import { spawn } from "node:child_process";

interface ProgramEnd {
  readonly code: number;
  readonly output: string;
  readonly errors: string;
}

/** Runs a program without a shell and waits for it to exit. Rejects if it is not installed. */
export function runProgram(program: string, args: readonly string[], input?: Uint8Array): Promise<ProgramEnd> {
  return new Promise((resolve, reject) => {
    // The output is parsed, so it must not be localised.
    const child = spawn(program, args, { env: { ...process.env, LC_ALL: "C.UTF-8" } });
    const [output, errors]: [Buffer[], Buffer[]] = [[], []];
    child.stdout.on("data", (chunk: Buffer) => output.push(chunk));
    child.stderr.on("data", (chunk: Buffer) => errors.push(chunk));
    child.on("error", reject);
    child.on("close", (code) =>
      resolve({ code: code ?? -1, output: Buffer.concat(output).toString(), errors: Buffer.concat(errors).toString() }),
    );
    // If the program exits without reading its input, its own exit code and output report why.
    child.stdin.on("error", () => {});
    child.stdin.end(input);
  });
}

export const isMissing = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === "ENOENT";
