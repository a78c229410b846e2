import { get } from "node:http";
import { text } from "node:stream/consumers";
import type { QueueDescription } from "#main/shell/chromium/paper.ts";
import { runProgram } from "#main/shell/chromium/run-program.ts";

const CUPS_PORT = 631;
const ANSWER_WAIT_MS = 5_000;

/** Never rejects: when the printer or the spooler is missing, the job itself fails with the reason. */
export async function describeQueue(printer: string | undefined): Promise<QueueDescription> {
  const [options, server, name] = await Promise.all([
    outputOf("lpoptions", printer === undefined ? [] : ["-p", printer]),
    outputOf("lpstat", ["-H"]),
    printer ?? defaultPrinter(),
  ]);
  return { options, driver: server && name ? await fetchDriver(server, name).catch(() => "") : "" };
}

const defaultPrinter = async () => /destination: (\S+)/.exec(await outputOf("lpstat", ["-d"]))?.[1];

const outputOf = (program: string, args: readonly string[]): Promise<string> =>
  runProgram(program, args).then(
    ({ output }) => output.trim(),
    () => "",
  );

/**
 * No command prints a size's dimensions, so the driver is fetched from the server, which is a socket path or a host.
 */
function fetchDriver(server: string, printer: string): Promise<string> {
  const [, host = server, port = CUPS_PORT] = /^(.*):(\d+)$/.exec(server) ?? [];
  const address = server.startsWith("/") ? { socketPath: server } : { host, port };
  const path = `/printers/${encodeURIComponent(printer)}.ppd`;
  return new Promise((resolve, reject) => {
    get({ ...address, path, agent: false, signal: AbortSignal.timeout(ANSWER_WAIT_MS) }, (answer) =>
      resolve(text(answer)),
    ).on("error", reject);
  });
}
