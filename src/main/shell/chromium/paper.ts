/** Sizes of paper, in micrometres as everywhere in the shell. */
export interface PaperSize {
  readonly width: number;
  readonly height: number;
}

const NAMED: Readonly<Record<string, PaperSize>> = {
  A4: { width: 210_000, height: 297_000 },
  A5: { width: 148_000, height: 210_000 },
  A6: { width: 105_000, height: 148_000 },
  Letter: { width: 215_900, height: 279_400 },
  Legal: { width: 215_900, height: 355_600 },
};

/** What the spooler calls a size. Drivers know the usual ones only by name. */
export function mediaOf({ width, height }: PaperSize): string {
  const named = Object.entries(NAMED).find(([, size]) => size.width === width && size.height === height);
  return named?.[0] ?? `Custom.${width / 1000}x${height / 1000}mm`;
}

/** The size that a printer's driver starts from, out of what `lpoptions -l` lists; A4 when the driver names none we know. */
export function defaultPaper(options: string): PaperSize {
  const media = /^(?:PageSize|media)\b[^:]*:.*?\*(\S+)/m.exec(options)?.[1] ?? "";
  return sizeOf(media) ?? NAMED["A4"]!;
}

const MICROMETRES = { mm: 1000, cm: 10_000, in: 25_400, pt: 25_400 / 72 };

/** Knows names such as `A5`, `w144h72` in points, `Custom.80x200mm` and `om_receipt_80x297mm`. */
function sizeOf(media: string): PaperSize | null {
  const named = NAMED[media.replace(/\..*/, "")];
  if (named) return named;
  const [, width, height, unit = "pt"] =
    /^w([\d.]+)h([\d.]+)$/.exec(media) ?? /(?:^|[._])([\d.]+)(?:mm)?x([\d.]+)(mm|cm|in|pt)?$/i.exec(media) ?? [];
  const scale = MICROMETRES[unit as keyof typeof MICROMETRES];
  return width && height
    ? { width: Math.round(Number(width) * scale), height: Math.round(Number(height) * scale) }
    : null;
}
