/*
 * Runs the real start-up on a fake platform and checks which calls reach it, and in which order.
 * Members that the fake defines answer by themselves and mostly leave no trace; calls to others
 * are recorded in `asked` under the name of their object. The tests then play the platform's part:
 * `emit` fires an application event, and `close` takes the window away.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { runHost } from "#main/main.ts";
import type { AppEvent, Shell, ShellWindow } from "#main/shell/shell.ts";
import { protectingShell } from "#main/testing/shell.ts";

/** A fake platform that records its calls in order. */
function createPlatform(options: { isFirst?: boolean; createWindow?: () => void } = {}) {
  const folder = mkdtempSync(join(tmpdir(), "till-life-"));
  const asked: string[] = [];
  const listeners: Partial<Record<AppEvent, () => void>> = {};
  let close = () => {};
  const remembering = (name: string, known: object = {}): object =>
    new Proxy(known, {
      // `then` must stay undefined. An async function that returns the window would otherwise take
      // it for a promise and wait forever, since the recording function never calls back.
      get: (target, key) =>
        key === "then" ? undefined : (Reflect.get(target, key) ?? (() => void asked.push(`${name}.${String(key)}`))),
    });

  const window = remembering("window", {
    page: remembering("page", { load: async () => {}, isDestroyed: () => false }),
    isDestroyed: () => false,
    // Makes `bringForward` take its longer path, with `restore` before `show`.
    isMinimized: () => true,
    onClosed: (listener: () => void) => (close = listener),
  }) as ShellWindow;
  const windows: ShellWindow[] = [];
  const { secrets, platform } = protectingShell();
  const shell = remembering("shell", {
    secrets,
    platform,
    app: remembering("app", {
      version: "1.0.0",
      isPackaged: true,
      programFolder: folder,
      folder: () => folder,
      requestSingleInstanceLock: async () => options.isFirst ?? true,
      whenReady: async () => {},
      on: (event: AppEvent, listener: () => void) => (listeners[event] = listener),
    }),
    scheme: remembering("scheme"),
    policy: remembering("policy"),
    messages: remembering("messages"),
    dialogs: {},
    windows: () => windows,
    createWindow: () => {
      options.createWindow?.();
      asked.push("createWindow");
      windows.push(window);
      return window;
    },
  }) as Shell;
  return {
    shell,
    asked,
    emit: (event: AppEvent) => listeners[event]?.(),
    close() {
      windows.pop();
      close();
    },
  };
}

// Giving up sets the exit code of the process that runs the tests, and left at 1 it would report a
// failed run.
afterEach(() => void (process.exitCode = undefined));

test("start-up and shutdown run in order: the scheme is registered first and the handlers are removed last", async () => {
  const till = createPlatform();
  await runHost(till.shell);
  // Keeps the first occurrence of each step, since one such as `messages.handle` may come many
  // times.
  const steps = [...new Set(till.asked)];
  expect(steps.filter((step) => !/^(page|window)\./.test(step))).toEqual([
    "scheme.register",
    "app.enableSandbox",
    "policy.onPageCreated",
    "app.beforeQuit",
    "policy.setResponseHeader",
    "policy.denyPermissions",
    "scheme.handle",
    "messages.handle",
    "messages.listen",
    "shell.setMenu",
    "createWindow",
  ]);

  // Emptied in place, because the fake goes on writing to this same array.
  till.asked.length = 0;
  till.emit("second-instance");
  expect(till.asked).toEqual(["window.restore", "window.show", "window.focus"]);
  // With the window gone, the second instance has nothing to bring forward. The first `activate`
  // opens a window, and the next one finds it there.
  till.close();
  till.emit("second-instance");
  till.emit("activate");
  till.emit("activate");
  expect(till.asked.filter((step) => step === "createWindow")).toHaveLength(1);
  till.emit("will-quit");
  expect(till.asked.at(-1)).toBe("messages.removeListeners");
});

test("a second instance leaves everything to the first", async () => {
  const till = createPlatform({ isFirst: false });
  await runHost(till.shell);
  expect(till.asked).toEqual(["scheme.register", "app.enableSandbox", "app.quit"]);
  expect(process.exitCode).toBe(1);
});

test("a till that cannot open its window quits, so that the next start can try again", async () => {
  const till = createPlatform({
    createWindow: vi.fn<() => void>().mockImplementation(() => {
      throw new Error("no display");
    }),
  });
  await runHost(till.shell);
  expect(till.asked.at(-1)).toBe("app.quit");
  expect(process.exitCode).toBe(1);
});
