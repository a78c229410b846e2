import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Shell } from "#main/shell/shell.ts";
import { BUILD_PRODUCT, INSTALLED_IDENTITIES } from "#shared/constants/build.ts";
import { HOME_COUNTRY_OF_PRODUCT } from "#shared/constants/editions.ts";

/** Electron would name the data folder after package.json, which both editions share. */
export function applyInstalledIdentity({ app }: Pick<Shell, "app">): void {
  const identity = INSTALLED_IDENTITIES[HOME_COUNTRY_OF_PRODUCT[BUILD_PRODUCT]];
  // Windows may copy `appData` to every computer that the person signs in to. Two tills would then share an identity, and
  // issue the same order numbers. Only Windows names a local folder.
  const userData = join(process.env["LOCALAPPDATA"] ?? app.folder("appData"), identity.name);
  mkdirSync(userData, { recursive: true });
  app.setIdentity({ ...identity, userData });
}
