import { execFile, execFileSync } from "node:child_process";
import { readdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);
/** What a thermal head resolves. */
const DOTS_PER_INCH = 203;
const MM_PER_POINT = 25.4 / 72;
const NO_SYMBOL_FOUND = 4;

/** One job as it came out of a printer. */
export class Printout {
  readonly printer: string;
  readonly file: string;
  /** The PDF as the till sent it. Its words can still be searched; on the way out they become drawings. */
  readonly sentFile: string;
  #pictures: Promise<string[]> | undefined;

  constructor(printer: string, file: string, sentFile: string) {
    this.sentFile = sentFile;
    this.printer = printer;
    this.file = file;
  }

  /** The sizes of its pages in millimetres, each once, such as "105x148". */
  async paperSizes(): Promise<string[]> {
    const { stdout } = await run("pdfinfo", ["-l", "9999", this.file]);
    const pages = [...stdout.matchAll(/^Page +\d+ size: +([\d.]+) x ([\d.]+)/gm)];
    return [...new Set(pages.map(([, ...points]) => points.map(wholeMillimetres).join("x")))];
  }

  /** Returns the printed text, line by line. */
  text(): string {
    return execFileSync("pdftotext", ["-layout", this.sentFile, "-"]).toString();
  }

  /** For each page, how many millimetres below its top edge a Latin word stands, wherever it does. */
  async placesOf(word: string): Promise<number[][]> {
    const { stdout } = await run("pdftotext", ["-bbox", this.sentFile, "-"], { maxBuffer: 2 ** 26 });
    const [, ...pages] = stdout.split("<page ");
    return pages.map((page) =>
      [...page.matchAll(/yMax="([\d.]+)">([^<]*)</g)]
        .filter(([, , text]) => text === word)
        .map(([, points = ""]) => wholeMillimetres(points)),
    );
  }

  /** A PNG file for each page. */
  pictures(): Promise<string[]> {
    return (this.#pictures ??= this.#raster());
  }

  /** What a scanner reads on each page, sorted: "CODE-128:T3-0046", "EAN-13:…", "QR-Code:…". */
  async codes(): Promise<string[][]> {
    return scanAll(await this.pictures());
  }

  /** The same on pages of black and white dots, as the driver of a thermal head makes them. */
  async codesInDots(): Promise<string[][]> {
    const start = `${this.file}.dots-`;
    await run("gs", ["-q", "-sDEVICE=pbmraw", `-r${DOTS_PER_INCH}`, "-o", `${start}%04d.pbm`, this.sentFile]);
    return scanAll(await filesStartingWith(start));
  }

  async #raster(): Promise<string[]> {
    await run("pdftoppm", ["-r", String(DOTS_PER_INCH), "-gray", "-png", this.file, this.file]);
    return filesStartingWith(`${this.file}-`);
  }
}

async function filesStartingWith(start: string): Promise<string[]> {
  const folder = dirname(start);
  const names = (await readdir(folder)).filter((name) => name.startsWith(basename(start)));
  return names.sort().map((name) => join(folder, name));
}

async function scanAll(pictures: readonly string[]): Promise<string[][]> {
  const codes: string[][] = [];
  for (const picture of pictures) codes.push(await scan(picture));
  return codes;
}

/** Drivers state sizes in whole points and tend to round up: their A5 is 148.5 mm wide. */
const wholeMillimetres = (points: string) => Math.floor(Number(points) * MM_PER_POINT + 0.4);

async function scan(picture: string): Promise<string[]> {
  const symbologies = ["-Sdisable", "-Scode128.enable", "-Sean13.enable", "-Sqrcode.enable"];
  try {
    const { stdout } = await run("zbarimg", ["--quiet", "--nodbus", ...symbologies, picture]);
    return stdout.trim().split("\n").sort();
  } catch (error) {
    if ((error as { code?: unknown }).code === NO_SYMBOL_FOUND) return [];
    throw error;
  }
}
