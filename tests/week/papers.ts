import { vi } from "vitest";
import type { PrintServer } from "../print-server.ts";
import type { Books, Ticket, Visit } from "./books.ts";

export interface Paper {
  readonly text: string;
  readonly visit: Visit;
  /** What the books said of the ticket when the paper was printed. */
  readonly figures: ReturnType<Books["figuresOf"]>;
}

/** A copy of every paper that a customer gets. */
export function keepPapers(printers: PrintServer, books: Books) {
  const kept: Paper[] = [];

  async function keepNext(ticket: Ticket): Promise<void> {
    const fromRoll = async () => (await printers.takePrintouts()).filter(({ printer }) => printer === "Roll");
    const printouts = await vi.waitUntil(() => fromRoll().then((all) => all.length > 0 && all), {
      timeout: 120_000,
      interval: 100,
    });
    const visit = books.visits.at(-1)!;
    for (const printout of printouts) kept.push({ text: printout.text(), visit, figures: books.figuresOf(ticket) });
  }

  return { kept: kept as readonly Paper[], keepNext };
}

/** The rest of the first line that begins with the label. */
export const after = (label: string, { text }: Paper): string | undefined =>
  text
    .split("\n")
    .find((line) => line.trim().startsWith(label))
    ?.trim()
    .slice(label.length);
