/*
 * Serves the application's own addresses from handlers kept by scheme name, and turns files on
 * disk into responses. `handle` stores a handler, `answer` picks it by the part of the address
 * before the colon, and a handler can use `fileResponse` to build its result.
 */
import { readFile } from "node:fs/promises";
import { extname } from "node:path";
import type { ShellScheme } from "#main/shell/shell.ts";

interface Scheme extends ShellScheme {
  answer(url: string): Promise<Response>;
}

/** The application's own scheme: requests reach its handler from `requests.ts`. */
export function createScheme(): Scheme {
  const handlers = new Map<string, Parameters<ShellScheme["handle"]>[1]>();
  return {
    // Nothing to register: the browser sees ordinary secure addresses, which already have all these privileges.
    register() {},
    handle: (scheme, answer) => void handlers.set(scheme, answer),
    async answer(url) {
      const handler = handlers.get(url.slice(0, url.indexOf(":")));
      if (!handler) throw new Error(`Nothing serves ${url}`);
      return handler({ url });
    },
    async fileResponse(file) {
      const content = await readFile(file).catch((error: NodeJS.ErrnoException) => {
        if (error.code === "ENOENT") return null;
        throw error;
      });
      // An empty file yields an empty Buffer, which is truthy, so only a missing one leads to the
      // 404.
      if (!content) return new Response("Not Found", { status: 404 });
      // Lower-casing lets `LOGO.PNG` find `.png`; an ending outside the table is sent as plain
      // bytes.
      const type = CONTENT_TYPES[extname(file).toLowerCase()] ?? "application/octet-stream";
      return new Response(content, { headers: { "Content-Type": type } });
    },
  };
}

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".map": "application/json; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
  ".pdf": "application/pdf",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
};
