/** In micrometres, as everywhere in the shell. */
export interface PaperSize {
  readonly width: number;
  readonly height: number;
}

export const NAMED_PAPERS = {
  A4: { width: 210_000, height: 297_000 },
  A5: { width: 148_000, height: 210_000 },
  A6: { width: 105_000, height: 148_000 },
  Letter: { width: 215_900, height: 279_400 },
  Legal: { width: 215_900, height: 355_600 },
} as const;

/** Returns the spooler's name for a size. Drivers recognise the standard sizes only by name. */
export function mediaOf({ width, height }: PaperSize): string {
  const named = Object.entries(NAMED_PAPERS).find(([, size]) => size.width === width && size.height === height);
  return named?.[0] ?? `Custom.${width / 1000}x${height / 1000}mm`;
}

/** The spooler's description of one printer. A text is empty if it could not be read. */
export interface QueueDescription {
  /** The options that every job gets, as `lpoptions` prints them. */
  readonly options: string;
  /** The driver's description (PPD), which holds the queue's default size and the dimensions of every size. */
  readonly driver: string;
}

/** The paper that a printer uses when a job specifies none. A4 if the queue has no default. */
export function defaultPaper({ options, driver }: QueueDescription): PaperSize {
  const names = [/(?:^|\s)(?:media|PageSize)=([^\s,]+)/.exec(options), /^\*DefaultPageSize:\s*(\S+)/m.exec(driver)];
  const sizes = names.map((found) => (found?.[1] ? (sizeByDriver(found[1], driver) ?? sizeOf(found[1])) : null));
  return sizes.find((size) => size !== null) ?? NAMED_PAPERS.A4;
}

/** Looks up a driver-specific name, such as `RP80` or `X72MMY3276MM`, in the driver's table of dimensions. */
function sizeByDriver(media: string, driver: string): PaperSize | null {
  const dimensions = driver.matchAll(/^\*PaperDimension\s+([^/:\s]+)[^:\n]*:\s*"([\d.]+)\s+([\d.]+)"/gm);
  const [, , width, height] = [...dimensions].find(([, name]) => name === media) ?? [];
  return width && height ? sizeOf(`w${width}h${height}`) : null;
}

const MICROMETRES = { mm: 1000, cm: 10_000, in: 25_400, pt: 25_400 / 72 };

/** Parses names such as `A5`, `w144h72` in points, `Custom.80x200mm` and `om_receipt_80x297mm`. */
function sizeOf(media: string): PaperSize | null {
  const named = Object.entries(NAMED_PAPERS).find(([name]) => name === media.replace(/\..*/, ""));
  if (named) return named[1];
  const [, width, height, unit = "pt"] =
    /^w([\d.]+)h([\d.]+)$/.exec(media) ?? /(?:^|[._])([\d.]+)(?:mm)?x([\d.]+)(mm|cm|in|pt)?$/i.exec(media) ?? [];
  const scale = MICROMETRES[unit as keyof typeof MICROMETRES];
  return width && height
    ? { width: Math.round(Number(width) * scale), height: Math.round(Number(height) * scale) }
    : null;
}
