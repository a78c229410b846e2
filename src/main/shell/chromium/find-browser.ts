import { accessSync, constants, statSync } from "node:fs";
import { delimiter, join } from "node:path";

/** The browser that shows the till: Chromium, Chrome or Edge, in that order. Null when none is installed. */
export function findBrowser(): string | null {
  const onPath = (process.env["PATH"] ?? "")
    .split(delimiter)
    .filter((folder) => folder !== "")
    .flatMap((folder) => NAMES.map((name) => join(folder, name)));
  const found = [...usualPlaces(), ...onPath].find(isProgram);
  return found ?? null;
}

export const hasScreen = (): boolean =>
  process.platform !== "linux" || Boolean(process.env["DISPLAY"] || process.env["WAYLAND_DISPLAY"]);

const NAMES =
  process.platform === "win32"
    ? ["chromium.exe", "chrome.exe", "msedge.exe"]
    : ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge"];

function usualPlaces(): readonly string[] {
  if (process.platform === "win32") {
    return ["ProgramFiles", "ProgramFiles(x86)", "LOCALAPPDATA"]
      .flatMap((name) => process.env[name] ?? [])
      .flatMap((folder) => [
        join(folder, "Chromium", "Application", "chrome.exe"),
        join(folder, "Google", "Chrome", "Application", "chrome.exe"),
        join(folder, "Microsoft", "Edge", "Application", "msedge.exe"),
      ]);
  }
  if (process.platform === "darwin") {
    return ["Chromium", "Google Chrome", "Microsoft Edge"].map((name) =>
      join("/Applications", `${name}.app`, "Contents", "MacOS", name),
    );
  }
  // Debian's `chromium` on the PATH is a wrapper script that adds its own flags, so use the executables directly.
  return ["/usr/lib/chromium/chromium", "/opt/google/chrome/chrome", "/opt/microsoft/msedge/msedge"];
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
