import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createSecrets } from "#main/secrets/secrets.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";
import { PAIRED } from "#main/testing/paired.ts";
import { protectingShell } from "#main/testing/shell.ts";

/** What a session needs of a paired terminal that keeps its files in this folder. The only correct password is "right". */
export function pairedTerminal(folder: string) {
  const file = join(folder, "terminal.json");
  if (!existsSync(file)) writeFileSync(file, JSON.stringify(PAIRED));
  const record = createTerminalRecord({ folder });
  return {
    folder,
    record,
    secrets: createSecrets({ shell: protectingShell(), record }),
    passwords: {
      verifyPassword: async (password: string) => password === "right",
      hashPassword: async () => "new hash",
      rehashPassword: async () => "new hash",
    },
    initialiseTerminal: async () => ({ storeId: "bazaar", deviceCode: "A1" }),
    isDevBootstrapEnabled: false,
  };
}
