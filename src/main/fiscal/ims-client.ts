import type { FbrVerdict } from "#bridge/contract.ts";
import { logger } from "#main/log/logger.ts";
import { FBR_IMS_PATH, FBR_IMS_PORT } from "#shared/constants/tax.ts";

const HEALTH_TIMEOUT_MS = 3000;
const POST_TIMEOUT_MS = 15_000;

/** A connection reused after the program restarted would fail as if the invoice might have arrived. */
const FRESH_CONNECTION = { connection: "close" };

export type ImsClient = ReturnType<typeof createImsClient>;

/**
 * Talks to the FBR's fiscal program on this computer. It uses Node's own `fetch`: Electron's does not distinguish a
 * refused connection from a lost response, and only the first allows an invoice to be sent again.
 */
export function createImsClient({
  origin = `http://127.0.0.1:${FBR_IMS_PORT}`,
  postTimeoutMs = POST_TIMEOUT_MS,
}: { readonly origin?: string | undefined; readonly postTimeoutMs?: number } = {}) {
  const baseUrl = origin + FBR_IMS_PATH;

  async function imsHealth(): Promise<boolean> {
    try {
      const signal = AbortSignal.timeout(HEALTH_TIMEOUT_MS);
      const response = await fetch(`${baseUrl}/get`, { headers: FRESH_CONNECTION, signal });
      await response.body?.cancel();
      return response.ok;
    } catch {
      return false;
    }
  }

  /** Never rejects. */
  async function imsPost(payload: { readonly USIN: string }): Promise<FbrVerdict> {
    const usin = payload.USIN;
    try {
      const response = await fetch(`${baseUrl}/GetInvoiceNumberByModel`, {
        method: "POST",
        headers: { ...FRESH_CONNECTION, "Content-Type": "application/json" },
        body: JSON.stringify(payload),
        // Following a redirect would post the invoice a second time.
        redirect: "manual",
        signal: AbortSignal.timeout(postTimeoutMs),
      });
      return verdictOf(await response.text(), { usin, status: response.status });
    } catch (error) {
      const code = systemCodeOf(error);
      if (code === "ECONNREFUSED") return { outcome: "unreachable", message: "FBR program not answering on this PC." };
      logger.warn("fbr", "FBRIMS post ended without an answer", { usin, code });
      return { outcome: "unknown", message: "No answer from the FBR program: check before resending." };
    }
  }

  return { imsHealth, imsPost };
}

function verdictOf(text: string, exchange: { readonly usin: string; readonly status: number }): FbrVerdict {
  let body: unknown;
  try {
    body = JSON.parse(text);
  } catch {
    logger.warn("fbr", "FBRIMS answered with no readable body", exchange);
    return { outcome: "unknown", message: "The FBR program gave no readable answer: check before resending." };
  }
  const verdict = parseFbrResponse(body);
  if (verdict.outcome === "rejected")
    logger.warn("fbr", "FBRIMS refused an invoice", { ...exchange, code: verdict.fbrCode });
  return verdict;
}

function parseFbrResponse(body: unknown): FbrVerdict {
  if (typeof body !== "object" || body === null) {
    return { outcome: "rejected", message: "FBR returned no readable answer." };
  }
  const answer: Readonly<Partial<Record<"Code" | "InvoiceNumber" | "Response" | "Errors", unknown>>> = body;
  const fbrCode = isText(answer.Code) || answer.Code === undefined ? answer.Code : JSON.stringify(answer.Code);
  const fbrInvoiceNumber = isText(answer.InvoiceNumber) ? answer.InvoiceNumber.trim() : "";
  if (fbrCode === "100" && fbrInvoiceNumber !== "" && fbrInvoiceNumber !== "Not Available") {
    return { outcome: "accepted", fbrInvoiceNumber, fbrCode };
  }
  const message = [answer.Response, answer.Errors].find(isText);
  return { outcome: "rejected", ...(fbrCode !== undefined && { fbrCode }), ...(message !== undefined && { message }) };
}

const isText = (value: unknown): value is string => typeof value === "string";

const systemCodeOf = (error: unknown): string | undefined =>
  error instanceof Error ? ((error.cause as NodeJS.ErrnoException | undefined)?.code ?? error.name) : undefined;
