import { onTestFinished, vi } from "vitest";
import { type FiscalProgram, startFiscalProgram } from "#dev/fiscal/program.ts";

/** Starts the fiscal program's stand-in for the running test. Tills that are started afterwards send to it. */
export async function startFiscalProgramForTest(): Promise<FiscalProgram> {
  const program = await startFiscalProgram();
  onTestFinished(() => program.stop());
  vi.stubEnv("KORVANEST_DEV_FBR_ORIGIN", program.origin);
  return program;
}
