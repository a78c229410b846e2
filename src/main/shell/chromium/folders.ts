import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Where the operating system wants programs to keep their users' data. */
export function appDataFolder(): string {
  const home = homedir();
  if (process.platform === "win32") return process.env["APPDATA"] ?? join(home, "AppData", "Roaming");
  if (process.platform === "darwin") return join(home, "Library", "Application Support");
  return process.env["XDG_CONFIG_HOME"] || join(home, ".config");
}

/** On a Linux desktop the folder's name is localised, and a configuration file holds it. */
export function documentsFolder(): string {
  const home = homedir();
  try {
    const names = readFileSync(join(appDataFolder(), "user-dirs.dirs"), "utf8");
    const folder = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(names)?.[1]?.replace("$HOME", home);
    if (folder) return folder;
  } catch {
    // Other systems use the default name.
  }
  return join(home, "Documents");
}
