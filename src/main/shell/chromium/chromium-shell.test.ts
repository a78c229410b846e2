/*
 * Drives a real Chromium shell from outside and checks what a till promises: pages that survive a
 * killed browser, one instance per folder, restarts, printing, dialogs, secrets and a development
 * server. One headless shell is started before the tests and shared through `stage`, which is
 * cleared after each test; cases that need other options start their own shell or a separate
 * process. The tests reach behind the shell in three ways: a second connection to the browser's
 * protocol, signals sent to processes, and shell scripts that stand in for the printing and dialog
 * commands. Everything on disk lives under one temporary folder, so the shared shell has to end
 * before that folder is deleted.
 */
import { execFileSync, spawn, spawnSync } from "node:child_process";
import { on, once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { createInterface } from "node:readline";
import { setTimeout as pause } from "node:timers/promises";
import { chromium } from "playwright-core";
import { build } from "rolldown";
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { createChromiumShell, type ChromiumShellOptions } from "#main/shell/chromium/chromium-shell.ts";
import { showWithZenity, type DialogRequest } from "#main/shell/chromium/dialogs.ts";
import { takeInstanceLock } from "#main/shell/chromium/instance-lock.ts";
import { MAIN_PROFILE } from "#main/shell/chromium/profile.ts";
import { CONTRACT, setStage, type Stage } from "#main/shell/shell.contract.ts";
import { bundle } from "#main/testing/bundle.ts";
import { debuggingAddress } from "#main/testing/debugging-port.ts";

const folder = mkdtempSync(join(tmpdir(), "till-shell-"));
const preload = join(folder, "preload.js");
/**
 * Replies for coming dialogs, used up from the front. When the queue is empty, `showDialog`
 * returns null, which counts as the user cancelling.
 */
const answers: (string | null)[] = [];
const questions: DialogRequest[] = [];
let stage: Stage;

/** Returns a shell, and a promise that resolves when it exits. */
async function start(options: Partial<ChromiumShellOptions> = {}) {
  // The promise's executor runs at once, so `exit` is already the resolver when it is passed to
  // the shell below. Without it the shell would fall back to `process.exit()` and end the test
  // run.
  let exit = () => {};
  const ended = new Promise<void>((resolve) => (exit = resolve));
  const shell = await createChromiumShell({
    version: "1.0.0",
    isPackaged: false,
    programFolder: folder,
    appData: folder,
    headless: true,
    preload,
    exit,
    ...options,
  });
  return { shell, ended };
}
let ended: Promise<void>;

/**
 * The default argument is read at each call, so it picks up the `stage` that `beforeAll` sets
 * later. Only shells started with a `debuggingPort` can be reached this way. Closing the returned
 * connection leaves the till's browser running, which the crash test needs to load another page
 * afterwards.
 */
const connectToBrowser = ({ shell } = stage) =>
  chromium.connectOverCDP(debuggingAddress(join(shell.app.folder("userData"), MAIN_PROFILE)));

// The preload script must be built first, because `createChromiumShell` reads it from disk while
// starting.
beforeAll(async () => {
  await build({
    input: join(import.meta.dirname, "preload.ts"),
    platform: "browser",
    logLevel: "warn",
    output: { file: preload, format: "iife" },
  });
  const showDialog = async (question: DialogRequest) => {
    questions.push(question);
    return answers.shift() ?? null;
  };
  // Port 0 lets the browser choose a free port, so parallel runs do not collide;
  // `connectToBrowser` finds the address through the profile folder.
  const started = await start({ debuggingPort: 0, showDialog });
  ({ ended } = started);
  // Holding the lock from here on is what makes the later start on the same folder get `false`.
  await started.shell.app.requestSingleInstanceLock();
  stage = await setStage(started.shell);
});
afterEach(() => stage.clear());
afterAll(async () => {
  // Quitting and waiting for `ended` comes before the deletion, since a running browser would
  // still write to its profile in the folder. The retries cover files that are released a little
  // late.
  stage.shell.app.quit();
  await ended;
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
});

describe("the contract of a shell", () => {
  // The cases assert by themselves, since they also run where there is no test runner.
  // oxlint-disable-next-line vitest/expect-expect
  test.for(CONTRACT)("$name", ({ run }) => run(stage));
});

test("a browser killed with -9 comes back with its page and what the page had stored", async () => {
  const page = await stage.openPage("app://-/orders/42");
  // Strict durability asks the browser to flush the write to disk before `oncomplete` fires. That
  // matters because the browser is killed right after and gets no chance to flush anything itself.
  await page.run(`
    const open = indexedDB.open("till");
    open.onupgradeneeded = () => open.result.createObjectStore("orders");
    await new Promise((resolve) => (open.onsuccess = resolve));
    const write = open.result.transaction("orders", "readwrite", { durability: "strict" });
    write.objectStore("orders").put("paid", 42);
    await new Promise((resolve) => (write.oncomplete = resolve));
  `);
  const gone = new Promise((resolve) => page.window.page.on("gone", resolve));
  // `-P` limits the search to direct children of this process, and the pattern to a browser whose
  // command line names this run's folder, so no other browser on the machine can be hit. If
  // nothing matches, `pgrep` exits with 1 and `execFileSync` throws.
  const [browser] = execFileSync("pgrep", ["-P", String(process.pid), "-f", `${folder}/.*remote-debugging-pipe`], {
    encoding: "utf8",
  }).split("\n");
  // Asked for before the kill, so that the new start cannot be missed.
  const back = page.nextStart();
  process.kill(Number(browser), "SIGKILL");
  // 137 is 128 plus signal 9. As the code is not 0, the shell restarts the page instead of closing
  // the window, and a single end is far below the limit of three within a minute.
  expect(await gone).toEqual({ reason: "killed", exitCode: 137 });
  await back;
  // There is no `onupgradeneeded` here on purpose: if the database had been lost, the store would
  // be missing and opening the transaction would throw.
  const stored = await page.run(`
    const open = indexedDB.open("till");
    await new Promise((resolve) => (open.onsuccess = resolve));
    const read = open.result.transaction("orders").objectStore("orders").get(42);
    await new Promise((resolve) => (read.onsuccess = resolve));
    return [location.pathname, read.result];
  `);
  expect(stored).toEqual(["/orders/42", "paid"]);
});

test("a crashed page is reported, and its window can load another", async () => {
  const { window } = await stage.openPage("app://-/");
  const gone = new Promise((resolve) => window.page.on("gone", resolve));
  const browser = await connectToBrowser();
  const session = await browser.contexts()[0]!.newCDPSession(browser.contexts()[0]!.pages()[0]!);
  // Not awaited, because the page that is told to crash may never answer. The empty `catch` keeps
  // a failed send from surfacing as an unhandled rejection.
  session.send("Page.crash").catch(() => {});
  expect(await gone).toMatchObject({ reason: "crashed" });
  await browser.close();
  const page = await stage.openPage("app://-/orders", window);
  expect(await page.run("return location.pathname")).toBe("/orders");
});

test("a removed password form does not stay in memory, although the browser warned about it", async () => {
  const page = await stage.openPage("app://-/");
  const warned = new Promise((resolve) => page.window.page.on("console", resolve));
  // A `WeakRef` lets the test look at the form later without keeping it alive itself. Until it is
  // removed, the document holds it.
  await page.run(`
    const form = document.createElement("form");
    form.innerHTML = "<input type=password>";
    document.body.append(form);
    globalThis.form = new WeakRef(form);
  `);
  // The warning has to be logged before the form is removed, or the test would not cover the case
  // where a console message refers to the element.
  expect(await warned).toMatchObject({ message: expect.stringContaining("[DOM]") });
  await page.run(`form.deref().remove()`);
  const browser = await connectToBrowser();
  const session = await browser.contexts()[0]!.newCDPSession(browser.contexts()[0]!.pages()[0]!);
  // Repeated because one collection may not be enough, and because `deref()` itself keeps the form
  // alive until the job that called it ends.
  await vi.waitUntil(async () => {
    await session.send("HeapProfiler.collectGarbage");
    return page.run(`return form.deref() === undefined`);
  });
  await browser.close();
});

test("closing the browser's window closes ours", async () => {
  const page = await stage.openPage("app://-/");
  const closed = new Promise<void>((resolve) => page.window.onClosed(resolve));
  const browser = await connectToBrowser();
  await browser.contexts()[0]?.pages()[0]?.close();
  await closed;
  await browser.close();
  expect(page.window.page.isDestroyed()).toBe(true);
});

test("only the first till on a folder starts, and it is notified of later starts", async () => {
  const heard = new Promise<void>((resolve) => stage.shell.app.on("second-instance", resolve));
  const { shell } = await start();
  expect(await shell.app.requestSingleInstanceLock()).toBe(false);
  await heard;
});

test("a killed till leaves no lock behind", async () => {
  // The lock must be held by another process, since the test cannot kill its own. That process
  // loads the bundled module, whose path is `process.argv[1]` under `-e`, and the interval keeps
  // it running.
  const program = await bundle(join(import.meta.dirname, "instance-lock.ts"));
  const take = `require(process.argv[1]).takeInstanceLock("/somewhere", () => {}).then(() => console.log("held"))`;
  const holder = spawn(process.execPath, ["-e", `${take}; setInterval(() => {}, 1000)`, program]);
  await once(holder.stdout, "data");
  expect(await takeInstanceLock("/somewhere", () => {})).toBeNull();
  holder.kill("SIGKILL");
  // The signal is only sent by `kill`; waiting for the exit ensures that the system has let go of
  // what the process held.
  await once(holder, "exit");
  const lock = await takeInstanceLock("/somewhere", () => {});
  expect(lock).not.toBeNull();
  lock?.release();
});

test("a till starts again when asked, also after it was killed", async () => {
  const source = join(folder, "till.ts");
  // Its own `appData` keeps this till apart from the lock and profile of the shared shell.
  const options = {
    version: "1",
    isPackaged: false,
    programFolder: folder,
    appData: join(folder, "again"),
    headless: true,
    preload,
  };
  // The program leaves a `started` file on its first run. That run finds no file, so it relaunches
  // and quits; later runs find it and stay up until they are killed. Each prints its process id,
  // which the test needs for the kill.
  writeFileSync(
    source,
    `import { existsSync, writeFileSync } from "node:fs";
    import { createChromiumShell } from ${JSON.stringify(join(import.meta.dirname, "chromium-shell.ts"))};
    void (async () => {
    const shell = await createChromiumShell(${JSON.stringify(options)});
    const isFirst = !existsSync("${folder}/started");
    writeFileSync("${folder}/started", "");
    const isAlone = await shell.app.requestSingleInstanceLock();
    await shell.app.whenReady();
    shell.app.on("will-quit", () => console.log("quits"));
    console.log(isAlone ? "runs" : "refused", process.pid);
    if (isFirst) { shell.app.relaunch(); shell.app.quit(); }
    })();`,
  );
  const program = await bundle(source);
  const till = spawn(process.execPath, [program]);
  // `on` buffers lines that arrive between two reads, where `once` would lose them. The relaunched
  // till's output is read from this same stream.
  const lines = on(createInterface(till.stdout), "line");
  const nextLine = async () => String(((await lines.next()).value as unknown[])[0]);
  expect([await nextLine(), await nextLine()]).toEqual([`runs ${till.pid}`, "quits"]);
  const [word, second] = (await nextLine()).split(" ");
  expect(word).toBe("runs");
  // The browser of the killed till still holds the profile for a moment.
  process.kill(Number(second), "SIGKILL");
  // Started without waiting for the killed till to be cleaned up. Printing `runs` rather than
  // `refused` shows that the lock was free again.
  const third = spawn(process.execPath, [program]);
  const [line] = await once(createInterface(third.stdout), "line");
  expect(line).toBe(`runs ${third.pid}`);
  third.kill("SIGKILL");
});

test("a till with a supervisor leaves starting again to it", async () => {
  const restart = vi.fn<() => void>();
  const till = await start({ restart });
  till.shell.app.relaunch();
  till.shell.app.quit();
  await till.ended;
  expect(restart).toHaveBeenCalledOnce();
});

/**
 * Base path of the last print job: the fake `lp` writes its arguments to `.txt`, one per line, and
 * the document from its standard input to `.pdf`. Each accepted job overwrites the one before, so
 * `readJob` must be called before the next print.
 */
const job = join(folder, "job");
const readJob = () => {
  const [, width, height] = /MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/.exec(readFileSync(`${job}.pdf`, "latin1")) ?? [];
  // PDF sizes are in points, 72 to an inch of 25.4 mm: 141.75 points give 50.006, rounded to 50. A
  // document without a matching `MediaBox` gives NaN, which fails the comparison.
  const toMm = (points: string | undefined) => Math.round((Number(points) / 72) * 25.4);
  return { size: [toMm(width), toMm(height)], args: readFileSync(`${job}.txt`, "utf8").trim().split("\n") };
};
beforeAll(() => {
  // For the printer `Nowhere` it fails before writing anything, so a refused job leaves the
  // previous files untouched.
  fakeProgram(
    "lp",
    `echo "$*" | grep -q Nowhere && { echo "lp: Error - No such printer." >&2; exit 1; }\nprintf '%s\\n' "$@" > ${job}.txt; cat > ${job}.pdf`,
  );
  fakeProgram("lpstat", "echo Desk; echo Labels");
  // The default size is 227 by 850 points, which is 80.08 by 299.86 mm. The receipt test therefore
  // expects 80 by 300.
  fakeProgram("lpoptions", "echo copies=1 PageSize=w227h850");
});

describe("printing", () => {
  test("a label keeps its size, and prints without a dialog", async () => {
    const { window } = await stage.openPage("app://-/label");
    // In micrometres, so this is 50 by 48 mm, which reaches `lp` as `Custom.50x48mm`.
    const pageSize = { width: 50_000, height: 48_000 };
    const { printing } = stage.shell;
    expect(await printing.print(window.page, { silent: true, printer: "Labels", copies: 2, pageSize })).toBe(true);
    expect(readJob()).toEqual({
      size: [50, 48],
      args: ["-d", "Labels", "-n", "2", "-o", "media=Custom.50x48mm", "-o", "print-scaling=none"],
    });
    const refused = printing.print(window.page, { silent: true, printer: "Nowhere", pageSize });
    await expect(refused).rejects.toThrow("No such printer.");
  });

  test("without a size the printer's default is used, and the user can choose the printer or cancel", async () => {
    const { window } = await stage.openPage("app://-/receipt");
    // The first print takes the null and is cancelled; the second takes `Desk` and goes through.
    answers.push(null, "Desk");
    expect(await stage.shell.printing.print(window.page, { silent: false })).toBe(false);
    expect(await stage.shell.printing.print(window.page, { silent: false })).toBe(true);
    expect(questions).toContainEqual({ kind: "printer", printers: ["Desk", "Labels"] });
    expect(readJob()).toMatchObject({ size: [80, 300], args: expect.arrayContaining(["Desk"]) });
  });
});

describe.skipIf(!existsSync("/usr/bin/Xvfb"))("on a screen", () => {
  test("the till has its own window, which no finger leaves, and prints from a hidden one", async () => {
    // With `-displayfd 1` the server picks a free display number and prints it once it is ready.
    // `DISPLAY` must be set before the shell starts, because its browser inherits the environment.
    const screen = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1600x1000x24"]);
    vi.stubEnv("DISPLAY", `:${String((await once(screen.stdout, "data"))[0]).trim()}`);
    const { shell, ended } = await start({ appData: join(folder, "screen"), headless: false, debuggingPort: 0 });
    const onScreen = await setStage(shell);
    const page = await onScreen.openPage("app://-/orders");
    const place = "return [outerWidth, outerHeight, screenX, screenY]";
    const [width, height, left, top] = (await page.run(place)) as number[];
    expect([width, height]).toEqual([1024, 768]);
    page.window.moveBy(36, 36);
    // Polled, because the window manager or browser applies a move some time after `moveBy`
    // returns.
    await page.runUntil(`return screenX === ${Number(left) + 36} && screenY === ${Number(top) + 36}`);

    const browser = await connectToBrowser(onScreen);
    const finger = await browser.contexts()[0]!.newCDPSession(browser.contexts()[0]!.pages()[0]!);
    const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...xs: readonly number[]) =>
      finger.send("Input.dispatchTouchEvent", { type, touchPoints: xs.map((x) => ({ x, y: 300 })) });
    // The browser skips pages that were never touched.
    await finger.send("Input.synthesizeTapGesture", { x: 200, y: 300 });
    // Adds a history entry, so that a swipe back would have somewhere to go and would change the
    // path.
    await page.run(`history.pushState(null, "", "/orders/new")`);
    await touch("touchStart", 200);
    for (let x = 200; x < 900; x += 25) await touch("touchMove", x);
    await touch("touchEnd");
    // A navigation that must not happen has no event to wait for, so the test gives it half a
    // second to show up.
    await pause(500);
    expect(await page.run("return location.pathname")).toBe("/orders/new");
    await browser.close();

    // With the main browser on a screen, a print window goes to a second, headless browser with
    // its own profile.
    const label = shell.createWindow({ width: 1024, height: 1400, backgroundColor: "#fff", purpose: "print" });
    await onScreen.openPage("app://-/label", label);
    expect(await shell.printing.print(label.page, { silent: true, pageSize: { width: 50_000, height: 25_000 } })).toBe(
      true,
    );
    expect(readJob().size).toEqual([50, 25]);

    // A window that is still opening must not outlive the till.
    shell.createWindow({ width: 800, height: 600, backgroundColor: "#fff", purpose: "main" });
    shell.app.quit();
    await ended;
    // `pgrep` exits with 1 when nothing matches. Both profiles lie under this folder, so the wait
    // covers the main browser and the printing one.
    await vi.waitUntil(() => spawnSync("pgrep", ["-f", `user-data-dir=${folder}/screen/`]).status === 1);
    screen.kill();
  });
});

test("dialogs ask through zenity", async () => {
  // Echoes its arguments back as the chosen path, so the answer shows the command line that was
  // built. It exits with 1, as on a cancel, when the second argument asks for a folder.
  fakeProgram("zenity", `[ "$2" = "--directory" ] && exit 1; printf '%s\\n' "$*"`);
  const filters = [{ name: "Backups", extensions: ["kvb", "zip"] }];
  const answer = await showWithZenity({ kind: "save", title: "Save", path: "/tmp/my backup.kvb", filters });
  expect(answer).toBe(
    "--file-selection --title=Save --save --confirm-overwrite --filename=/tmp/my backup.kvb --file-filter=Backups | *.kvb *.zip",
  );
  expect(await showWithZenity({ kind: "folder" })).toBeNull();
});

test("only its owner can read the key file, and an installed till does not use it", async () => {
  const secret = await stage.shell.secrets.protect("token");
  expect(stage.shell.secrets.protection()).toBe("real");
  // The key file is looked at after `protect`, which needs the key. The mask drops the file type
  // bits and leaves the permissions.
  expect(statSync(join(stage.shell.app.folder("userData"), "secrets.key")).mode & 0o777).toBe(0o600);
  const { shell } = await start({ isPackaged: true });
  expect(shell.secrets.protection()).toBe("none");
  await expect(shell.secrets.reveal(secret)).rejects.toThrow("no protected store");
  // Flips one bit in place, so it has to come after the check above, which uses the intact secret.
  secret[secret.length - 1]! ^= 1;
  await expect(stage.shell.secrets.reveal(secret)).rejects.toThrow("unable to authenticate");
});

test("the pages of a development server keep their address, their socket and the policy", async () => {
  const server = createServer((_, response) => response.writeHead(200, { "Content-Type": "text/html" }).end(DEV_PAGE));
  // Refusing the socket is enough, since the test only needs to know that the upgrade request
  // reached the server.
  server.on("upgrade", (_, socket) => socket.end("HTTP/1.1 400 It arrived\r\n\r\n"));
  const upgraded = once(server, "upgrade");
  await once(server.listen(0, "localhost"), "listening");
  const devServerUrl = `http://localhost:${(server.address() as AddressInfo).port}/`;
  const { shell, ended } = await start({ appData: join(folder, "dev"), devServerUrl });
  // The handler is registered before the page loads, because the page calls it as soon as its
  // script runs.
  const asked = new Promise((resolve) => {
    shell.messages.handle("app:get-info", async ({ frameUrl }, request) => resolve([frameUrl, request]));
  });
  shell.policy.setResponseHeader("X-Till", "yes");
  await shell
    .createWindow({ width: 800, height: 600, backgroundColor: "#fff", purpose: "main" })
    .page.load(devServerUrl);
  // The server never sends `X-Till`, so `yes` shows that the shell added it to the server's
  // response. The 100,000 bytes check that a large binary message arrives whole.
  expect(await asked).toEqual([devServerUrl, ["yes", new Uint8Array(100_000)]]);
  await upgraded;
  shell.app.quit();
  await ended;
  server.close();
});
const DEV_PAGE = `<!doctype html><script type="module">
  new WebSocket(location.href.replace("http", "ws"));
  const { headers } = await fetch("/");
  await korvanest.invoke("app:get-info", [headers.get("x-till"), new Uint8Array(100_000)]);
</script>`;

/** Puts a fake program with this name first on the PATH. */
function fakeProgram(name: string, script: string): void {
  const programs = join(folder, "programs");
  mkdirSync(programs, { recursive: true });
  writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  // The folder is put in front only once; later calls find it there and just add their script.
  if (!process.env["PATH"]?.startsWith(programs)) vi.stubEnv("PATH", programs + delimiter + process.env["PATH"]);
}
