import type { Shell, ShellSecrets } from "#main/shell/shell.ts";

/** A shell with fake secret protection: every encrypted form is different, and none contains the plain text. */
export function protectingShell(secrets: Partial<ShellSecrets> = {}) {
  let count = 0;
  return {
    app: { whenReady: () => Promise.resolve() },
    platform: { name: "electron" },
    secrets: {
      protection: () => "real",
      protect: (text) => Promise.resolve(Buffer.from([++count, ...Buffer.from(text).map((byte) => byte ^ 0xa5)])),
      reveal: (bytes) =>
        Promise.resolve({ text: Buffer.from(bytes.subarray(1).map((byte) => byte ^ 0xa5)).toString(), renew: false }),
      ...secrets,
    },
  } as const satisfies {
    readonly app: Pick<Shell["app"], "whenReady">;
    readonly platform: Pick<Shell["platform"], "name">;
    readonly secrets: ShellSecrets;
  };
}
