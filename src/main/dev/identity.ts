/*
 * Gives an unpackaged build its own name, application id and data folder, and leaves a packaged
 * build as it is.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Shell } from "#main/shell/shell.ts";
import { BUILD_PRODUCT, IDENTITIES } from "#shared/constants/build.ts";
import { HOME_COUNTRY_OF_PRODUCT } from "#shared/constants/editions.ts";

export interface DevIdentity {
  readonly name: string;
  readonly appUserModelId: string;
  readonly userData: string;
}

/** Keeps a development build's files away from those of a till installed on the same computer. */
export function applyDevIdentity(shell: Shell): DevIdentity | null {
  if (shell.app.isPackaged) return null;
  const { name, appUserModelId } = IDENTITIES[HOME_COUNTRY_OF_PRODUCT[BUILD_PRODUCT]];
  const userData = join(shell.app.folder("appData"), name);
  // Made before the shell is given the path. With `recursive`, a later start that finds the folder
  // does not fail.
  mkdirSync(userData, { recursive: true });
  const identity = { name, appUserModelId, userData };
  shell.app.setIdentity(identity);
  return identity;
}
