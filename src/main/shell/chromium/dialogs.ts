/*
 * Turns a request for a folder, file, save path or printer into one question and resolves to the
 * answer as text, or to null on cancel. The host's three choosers go through `modally`, which
 * blocks the window's page while the injected `ask` runs. `showWithZenity` is one such `ask`: it
 * builds a command line, runs the program and reads its exit code and output. `refuseDialog` has
 * the same signature and rejects every request.
 */
import { join } from "node:path";
import type { Target } from "#main/shell/chromium/browser.ts";
import { isMissing, runProgram } from "#main/shell/chromium/run-program.ts";
import type { FileFilter, ShellDialogs, ShellPage, ShellWindow } from "#main/shell/shell.ts";

export type DialogRequest =
  | { readonly kind: "folder"; readonly title?: string | undefined; readonly startIn?: string | undefined }
  | {
      readonly kind: "file";
      readonly title?: string | undefined;
      readonly startIn?: string | undefined;
      readonly filters: readonly FileFilter[];
    }
  | {
      readonly kind: "save";
      readonly title?: string | undefined;
      readonly path: string;
      readonly filters: readonly FileFilter[];
    }
  | { readonly kind: "printer"; readonly printers: readonly string[] };

/** Shows a dialog to the user. Resolves to null when they cancel. */
export type ShowDialog = (request: DialogRequest) => Promise<string | null>;
export interface DialogOptions {
  readonly ask: ShowDialog;
  readonly targetOf: (page: ShellPage) => Target | null;
}

export function createDialogs({ ask, targetOf }: DialogOptions): ShellDialogs {
  // Without a window, or when its page has no target, the question is still asked but no page is
  // blocked.
  const askFrom = (window: ShellWindow | null, question: DialogRequest) =>
    modally(window && targetOf(window.page), () => ask(question));
  return {
    chooseFolder: (window, { title, startIn }) => askFrom(window, { kind: "folder", title, startIn }),
    chooseFile: (window, { title, startIn, filters }) => askFrom(window, { kind: "file", title, startIn, filters }),
    saveFile: (window, { title, defaultPath, filters }) =>
      askFrom(window, { kind: "save", title, path: defaultPath, filters }),
  };
}

/** The page takes no input until the person has answered. */
export async function modally<T>(page: Target | null, ask: () => Promise<T>): Promise<T> {
  // A failed send is swallowed, so a page that closes meanwhile neither prevents the dialog nor
  // replaces its answer with an error.
  const ignoreInput = (ignore: boolean) => page?.send("Input.setIgnoreInputEvents", { ignore }).catch(() => {});
  await ignoreInput(true);
  try {
    // The `await` matters: returning the bare promise would run `finally` at once and give input
    // back while the dialog is still open.
    return await ask();
  } finally {
    await ignoreInput(false);
  }
}

export const showWithZenity: ShowDialog = async (request) => {
  const end = await runProgram("zenity", zenityArguments(request)).catch((error: unknown) => {
    throw isMissing(error) ? new Error("No dialog can be shown: the program zenity is not installed") : error;
  });
  // Strips just the one newline that ends the output, so "/a/b.pdf\n" becomes "/a/b.pdf".
  if (end.code === 0) return end.output.replace(/\n$/, "");
  if (end.code === 1) return null;
  throw new Error(`The dialog failed: ${end.errors.trim() || `zenity ended with ${end.code}`}`);
};

/** Used when there is no screen to show a dialog on. */
export const refuseDialog: ShowDialog = () => Promise.reject(new Error("No dialog can be shown: there is no screen"));

function zenityArguments(request: DialogRequest): readonly string[] {
  if (request.kind === "printer") return ["--list", "--title=Print", "--column=Printer", ...request.printers];
  // A save request has no `startIn`; the default lets all three file kinds share this line, and
  // its `path` sets the file name below.
  const { title, startIn } = { startIn: undefined, ...request };
  const named = title === undefined ? [] : [`--title=${title}`];
  // A trailing slash makes zenity treat it as the folder to start in.
  const place = startIn === undefined ? [] : [`--filename=${join(startIn, "/")}`];
  const shared = ["--file-selection", ...named, ...place];
  if (request.kind === "folder") return [...shared, "--directory"];
  const filters = request.filters.map(zenityFilter);
  if (request.kind === "file") return [...shared, ...filters];
  return [...shared, "--save", "--confirm-overwrite", `--filename=${request.path}`, ...filters];
}

/**
 * The name "Images" with png and jpg gives `--file-filter=Images | *.png *.jpg`.
 */
const zenityFilter = ({ name, extensions }: FileFilter) =>
  `--file-filter=${name} | ${extensions.map((extension) => `*.${extension}`).join(" ")}`;
