import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { promisify } from "node:util";
import { vi } from "vitest";
import { Printout } from "./printout.ts";

const run = promisify(execFile);
const CUPS = "/usr/lib/cups";
const DRIVER = "/usr/share/ppd/cups-pdf/CUPS-PDF_opt.ppd";
const NEEDED = [
  "/usr/sbin/cupsd",
  `${CUPS}/filter/pdftopdf`,
  DRIVER,
  "/usr/bin/gs",
  "/usr/bin/pdftoppm",
  "/usr/bin/zbarimg",
];

/** Each printer, and the paper that it takes when a job names none. `Desk` is the system's default. */
const PRINTERS = { Desk: "A4", Roll: "Custom.80x297mm", Labels: "Custom.50x48mm" };

/** For `describe.skipIf(!canPrint())`; says why when it is false. */
export function canPrint(): boolean {
  const isPossible = process.getuid?.() === 0 && NEEDED.every((file) => existsSync(file));
  if (!isPossible) {
    process.stderr.write(
      "Printing is not tested: that needs root, CUPS with cups-pdf, poppler-utils and zbar-tools.\n",
    );
  }
  return isPossible;
}

export type PrintServer = Awaited<ReturnType<typeof startPrintServer>>;

/** A CUPS server on a private socket, whose printers write PDF files. Start it before the till that is to use it. */
export async function startPrintServer() {
  const folder = mkdtempSync(join(tmpdir(), "cups-"));
  const at = (...path: string[]) => join(folder, ...path);
  writeConfiguration(folder);
  const server = spawn("/usr/sbin/cupsd", ["-f", "-c", at("cupsd.conf"), "-s", at("cups-files.conf")], {
    stdio: "ignore",
  });
  const ended = once(server, "exit");
  vi.stubEnv("CUPS_SERVER", at("socket"));
  await vi.waitUntil(() => existsSync(at("socket")), { timeout: 30_000 });
  for (const [name, paper] of Object.entries(PRINTERS)) {
    await run("/usr/sbin/lpadmin", ["-p", name, "-E", "-v", "cups-pdf:/", "-P", DRIVER, "-o", `PageSize=${paper}`]);
  }
  await run("/usr/sbin/lpadmin", ["-d", "Desk"]);
  let lastTaken = 0;

  return {
    /** Waits for every job sent since the last call, and returns what came out, oldest first. */
    async takePrintouts(): Promise<Printout[]> {
      const { stdout } = await run("lpstat", ["-W", "all", "-o"]);
      const jobs = [...stdout.matchAll(/^(\w+)-(\d+) /gm)]
        .map(([, printer = "", id]) => ({ printer, id: Number(id), file: at("out", `${id}.pdf`) }))
        .filter(({ id }) => id > lastTaken)
        .sort((a, b) => a.id - b.id);
      lastTaken = jobs.at(-1)?.id ?? lastTaken;
      await vi.waitUntil(() => jobs.every(({ file }) => existsSync(file)), { timeout: 120_000 });
      return jobs.map(
        ({ printer, file, id }) => new Printout(printer, file, at("spool", `d${String(id).padStart(5, "0")}-001`)),
      );
    },

    async stop(): Promise<void> {
      vi.stubEnv("CUPS_SERVER", undefined);
      server.kill();
      await ended;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

function writeConfiguration(folder: string): void {
  const at = (...path: string[]) => join(folder, ...path);
  for (const name of ["bin/backend", "out", "tmp"]) mkdirSync(at(name), { recursive: true });
  // Filters run as another user.
  chmodSync(folder, 0o755);
  chmodSync(at("tmp"), 0o1777);
  for (const name of ["daemon", "filter", "notifier"]) symlinkSync(join(CUPS, name), at("bin", name));

  // cups-pdf takes its folders from /etc alone, so each paper is fetched from where it puts an unknown user's.
  const title = `${basename(folder)}-$1`;
  const backend = [
    "#!/bin/sh -e",
    `${CUPS}/backend/cups-pdf $$ no-such-user ${title} "$4" "$5 TitlePref=1 Label=0"`,
    `mv /var/spool/cups-pdf/ANONYMOUS/${title}.pdf ${at("out", "$1.part")}`,
    `mv ${at("out", "$1.part")} ${at("out", "$1.pdf")}`,
  ];
  writeFileSync(at("bin", "backend", "cups-pdf"), lines(backend), { mode: 0o700 });

  const openToAll = ["<Policy default>", "<Limit All>", "Order deny,allow", "</Limit>", "</Policy>"];
  writeFileSync(
    at("cupsd.conf"),
    lines([`Listen ${at("socket")}`, "Browsing No", "PreserveJobFiles Yes", ...openToAll]),
  );
  const files = {
    ServerRoot: "",
    ServerBin: "bin",
    RequestRoot: "spool",
    CacheDir: "cache",
    StateDir: "state",
    TempDir: "tmp",
    ErrorLog: "error.log",
    AccessLog: "access.log",
    PageLog: "page.log",
    Printcap: "printcap",
  };
  writeFileSync(at("cups-files.conf"), lines(Object.entries(files).map(([setting, name]) => `${setting} ${at(name)}`)));
}

const lines = (texts: readonly string[]) => `${texts.join("\n")}\n`;
