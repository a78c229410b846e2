import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { DocumentType } from "#shared/constants/papers.ts";

/** The key of a till's routing record: a document type, alone or for one business line. */
export const routingKeyFor = (type: DocumentType, line?: BusinessLine): string => (line ? `${type}:${line}` : type);

/** Returns the printer for the line, else the one for the type. `undefined` means the system's default printer. */
export const resolveRouting = (
  routing: Readonly<Record<string, string>>,
  type: DocumentType,
  line?: BusinessLine,
): string | undefined => routing[routingKeyFor(type, line)] ?? routing[type];
