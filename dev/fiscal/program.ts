import { once } from "node:events";
import { appendFileSync, existsSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname } from "node:path";
import { json } from "node:stream/consumers";
import { setTimeout as wait } from "node:timers/promises";
import { checkInvoice, type Invoice } from "#dev/fiscal/invoice-check.ts";
import { FBR_IMS_PATH } from "#shared/constants/tax.ts";
import { z } from "#shared/inputs/zod.ts";

/** What goes wrong with one post. */
const faultSchema = z.discriminatedUnion("kind", [
  /** The connection breaks before the invoice is stored. */
  z.object({ kind: z.literal("request-lost") }),
  /** The invoice is stored, then the connection breaks. */
  z.object({ kind: z.literal("answer-lost") }),
  /** The invoice is stored, and the response is late. */
  z.object({ kind: z.literal("slow"), ms: z.int().min(0) }),
  /** The invoice is stored, and this text is sent instead of the response. */
  z.object({ kind: z.literal("garbled"), text: z.string().default("<html>Server Error</html>") }),
  z.object({ kind: z.literal("rejected") }),
]);
export type FiscalFault = z.output<typeof faultSchema>;

interface AcceptedInvoice extends Invoice {
  readonly fbrNumber: string;
}

interface FiscalProgramOptions {
  /** 0 picks a free port. */
  readonly port?: number;
  /** The file that stores accepted invoices. If absent, they are kept in memory only. */
  readonly dataFile?: string;
  readonly isFresh?: boolean;
}

export type FiscalProgram = Awaited<ReturnType<typeof startFiscalProgram>>;

/** Stands in for the FBR's fiscal program. It accepts a repeated USIN as a new invoice, so that a double post shows. */
export async function startFiscalProgram({ port: wantedPort = 0, dataFile, isFresh }: FiscalProgramOptions = {}) {
  if (dataFile && isFresh) rmSync(dataFile, { force: true });
  const accepted = dataFile ? readAccepted(dataFile) : [];
  /** Every invoice that arrived, accepted or not. */
  const postedUsins: string[] = [];
  let faults: FiscalFault[] = [];

  function accept(invoice: Invoice): string {
    const fbrNumber = `${invoice.POSID}${String(accepted.length + 1).padStart(12, "0")}`;
    accepted.push({ ...invoice, fbrNumber });
    if (dataFile) appendFileSync(dataFile, `${JSON.stringify(accepted.at(-1))}\n`);
    return fbrNumber;
  }

  async function takeInvoice(body: unknown, response: ServerResponse): Promise<unknown> {
    const invoice = checkInvoice(body);
    if (typeof invoice === "string") return refusal(invoice);
    postedUsins.push(invoice.USIN);
    const fault = faults.shift();
    if (fault?.kind === "request-lost") return response.destroy();
    if (fault?.kind === "rejected") return refusal("Rejected on demand.");
    const InvoiceNumber = accept(invoice);
    if (fault?.kind === "answer-lost") return response.destroy();
    if (fault?.kind === "garbled") return response.end(fault.text);
    if (fault?.kind === "slow") await wait(fault.ms, undefined, { ref: false });
    return { InvoiceNumber, Code: "100", Response: "Invoice accepted.", Errors: null };
  }

  async function route(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    switch (`${request.method} ${request.url}`) {
      case `GET ${FBR_IMS_PATH}/get`:
        return "The stand-in is running.";
      case `POST ${FBR_IMS_PATH}/GetInvoiceNumberByModel`:
        return takeInvoice(await json(request), response);
      case "GET /dev/invoices":
        return accepted;
      case "POST /dev/faults":
        faults = z.array(faultSchema).parse(await json(request));
        return faults;
      case "POST /dev/pause": {
        const { ms } = z.object({ ms: z.int().min(0) }).parse(await json(request));
        response.once("finish", () => void stop().then(() => wait(ms).then(resume)));
        return { ms };
      }
      default:
        response.statusCode = 404;
        return "There is no such address.";
    }
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const answer = await route(request, response).catch((error: unknown) => {
      response.statusCode = 400;
      return refusal(String(error));
    });
    if (response.destroyed || response.writableEnded) return;
    response.setHeader("content-type", "application/json").end(JSON.stringify(answer));
  }

  const server = createServer((request, response) => void serve(request, response));
  await once(server.listen(wantedPort, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;

  /** Refuses connections until `resume`. */
  async function stop(): Promise<void> {
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await closed;
  }

  async function resume(): Promise<void> {
    if (!server.listening) await once(server.listen(port, "127.0.0.1"), "listening");
  }

  return {
    origin: `http://127.0.0.1:${port}`,
    accepted: accepted as readonly AcceptedInvoice[],
    postedUsins: postedUsins as readonly string[],
    /** Each fault applies to one of the next posts, in order. */
    setFaults: (next: readonly FiscalFault[]): void => void (faults = [...next]),
    stop,
    resume,
  };
}

const refusal = (Response: string) => ({ InvoiceNumber: "Not Available", Code: "402", Response });

function readAccepted(dataFile: string): AcceptedInvoice[] {
  mkdirSync(dirname(dataFile), { recursive: true });
  const lines = existsSync(dataFile) ? readFileSync(dataFile, "utf8").split("\n") : [];
  return lines.filter(Boolean).map((line) => JSON.parse(line) as AcceptedInvoice);
}
