import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * Takes the single-instance lock of a folder. If it is already held, returns null and the holder's `onOther` is called.
 * The lock is an open socket, so it is released however its process ends.
 */
export async function takeInstanceLock(folder: string, onOther: () => void): Promise<{ release(): void } | null> {
  const address = addressOf(folder);
  for (let attempt = 0; attempt < 5; attempt++) {
    const server = await listen(address, onOther);
    if (server) return { release: () => void server.close() };
    if (await notifyHolder(address)) return null;
    // Only on macOS is the socket a file, which a killed process leaves behind.
    if (process.platform === "darwin") rmSync(address, { force: true });
  }
  throw new Error("The lock that keeps a second till from starting can neither be taken nor reached");
}

function addressOf(folder: string): string {
  const name = `till-${createHash("sha256").update(folder).digest("hex").slice(0, 32)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  // On Linux a name that begins with a zero byte is an abstract socket, which leaves no file behind.
  return process.platform === "linux" ? `\0${name}` : join(tmpdir(), name);
}

function listen(address: string, onOther: () => void): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((other) => {
      other.on("error", () => {});
      other.end();
      onOther();
    });
    server.on("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(null);
      else reject(error);
    });
    server.listen(address, () => resolve(server.unref()));
  });
}

function notifyHolder(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      socket.end();
      resolve(true);
    });
    socket.on("error", () => resolve(false));
  });
}
