import type { Shell } from "#main/shell/shell.ts";

/**
 * How this host was started. Everything that differs in development is gated on these values, and none of them can be
 * switched on in an installed build.
 */
export interface BuildMode {
  readonly isPackaged: boolean;
  /** The address of the development server that serves the pages, in a development build that has one. */
  readonly devServerUrl: string | null;
  /** Returns a development environment variable. An installed build never has one. */
  devVariable(name: DevVariable): string | null;
}
type DevVariable =
  | "KORVANEST_DEV_SERVER_ORIGIN"
  | "KORVANEST_DEV_DASHBOARD_ORIGIN"
  | "KORVANEST_DEV_PROVISION"
  | "KORVANEST_DEV_FBR_ORIGIN";

export function buildModeOf(shell: Shell, devServerUrl: string | undefined, env = process.env): BuildMode {
  const { isPackaged } = shell.app;
  return {
    isPackaged,
    devServerUrl: isPackaged ? null : (devServerUrl ?? null),
    devVariable: (name) => (isPackaged ? null : (env[name] ?? null)),
  };
}

/**
 * When the variable is exactly "1", an unpaired development terminal may create its own pairing and first credential.
 */
export const isDevBootstrapEnabled = (mode: BuildMode): boolean => mode.devVariable("KORVANEST_DEV_PROVISION") === "1";
