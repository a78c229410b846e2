import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from "node:crypto";
import type { Routes } from "#dev/head-office/http.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";

export const releaseSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+/),
  /** The installer's own version, if it differs: to simulate an old installer that is offered as a new one. */
  installerVersion: z.string().optional(),
  /** Signs with another key, to simulate a compromised update host. */
  isForged: z.boolean().default(false),
});
export type Release = z.input<typeof releaseSchema>;

export const newReleaseKey = (): string =>
  generateKeyPairSync("ed25519").privateKey.export({ type: "pkcs8", format: "pem" }).toString();

/** Returns the public key as a till's build holds it: DER, in base64. */
export const publicKeyOf = (releaseKey: string): string =>
  createPublicKey(releaseKey).export({ type: "spki", format: "der" }).toString("base64");

/** Returns a stand-in for an installer: just the product version, as it stands in a Windows program's resources. */
export const installerOf = (version: string): Buffer => Buffer.from(`ProductVersion\0\0${version}\0`, "utf16le");

/** The update feed: a description of the newest release, its installer, and a signature of the installer's digest. */
export function createUpdateFeed(releaseKey: string) {
  let files = new Map<string, Buffer>();

  return {
    publish(release: Release): void {
      const { version, installerVersion = version, isForged } = releaseSchema.parse(release);
      const name = `Till Setup ${version}.exe`;
      const bytes = installerOf(installerVersion);
      const digest = createHash("sha512").update(bytes).digest();
      const key = createPrivateKey(isForged ? newReleaseKey() : releaseKey);
      const sha512 = digest.toString("base64");
      const description = [
        `version: ${version}`,
        "files:",
        `  - url: ${name}`,
        `    sha512: ${sha512}`,
        `    size: ${bytes.length}`,
        `path: ${name}`,
        `sha512: ${sha512}`,
        `releaseDate: '${new Date().toISOString()}'`,
      ];
      files = new Map([
        ["latest.yml", Buffer.from(`${description.join("\n")}\n`)],
        [name, bytes],
        [`${name}.sig`, Buffer.from(`${sign(null, digest, key).toString("base64")}\n`)],
      ]);
    },
    routes: {
      "GET /updates/:file"({ named }) {
        const file = files.get(named["file"] ?? "");
        if (!file) throw appError("RECORD_NOT_FOUND", "The update feed has no such file.");
        return file;
      },
    } satisfies Routes,
  };
}
