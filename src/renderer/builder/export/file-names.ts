import { currentInstant } from "#shared/utils/current-time.ts";

export const FORMAT_MIME = { ai: "application/illustrator", svg: "image/svg+xml", png: "image/png" } as const;

export type ExportKind = keyof typeof FORMAT_MIME;

/** In UTC. */
export const today = (): string => currentInstant().slice(0, 10);

/** Keeps only the characters that every file system accepts. */
export const safe = (text: string): string => text.replace(/[^\w-]+/g, "-").replace(/^-+|-+$/g, "");
