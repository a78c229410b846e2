import assert from "node:assert/strict";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { MessageSender, Shell, ShellWindow } from "#main/shell/shell.ts";

/**
 * The behaviour that every platform must have. The cases run in a test runner or inside Electron, use only the
 * interface, and act on a real page.
 */
export const CONTRACT: readonly { readonly name: string; readonly run: (stage: Stage) => Promise<void> }[] = [
  {
    name: "serves the application's scheme, with the policy on every response, including workers'",
    async run({ openPage }) {
      const page = await openPage("app://-/orders?day=2");
      const answers = await page.run(`
        const read = async (response) => [response.status, await response.text(), response.headers.get("x-till")];
        const worker = new Worker("/worker.js");
        const fromWorker = new Promise((resolve) => (worker.onmessage = ({ data }) => resolve(data)));
        const image = new Image();
        const isShown = new Promise((resolve) => { image.onload = () => resolve(true); image.onerror = () => resolve(false); });
        image.src = "app://library/fabrics/A12";
        return [await read(await fetch("/data.json")), (await fetch("/missing.png")).status, await fromWorker, await isShown];
      `);
      assert.deepEqual(answers, [[200, `{"a":1}`, "yes"], 404, `{"a":1} yes`, true]);
    },
  },
  {
    name: "leaves no way back from a page to the one that was loaded before it",
    async run({ openPage }) {
      const { window } = await openPage("app://-/waiting");
      const page = await openPage("app://-/orders", window);
      await page.runUntil("return history.length === 1");
    },
  },
  {
    name: "carries plain data and byte arrays both ways, and names the sender",
    async run({ openPage, answerWith }) {
      const page = await openPage("app://-/orders?day=2#top");
      let sender: MessageSender | undefined;
      answerWith(async (event, request) => {
        sender = event;
        return request;
      });
      const value = {
        list: [1, null, true, { name: "فارسی \u{1F9F5}" }],
        half: "\ud83e",
        bytes: Uint8Array.of(0, 127, 255),
      };
      assert.deepEqual(await page.ask(value), value);
      assert.equal(sender?.frameUrl, "app://-/orders?day=2#top");
      assert.equal(sender.page, page.window.page);
      assert.equal(sender.window, page.window);

      assert.equal(await page.run(`return await korvanest.invoke("app:get-info")`), undefined);
      answerWith(() => Promise.reject(new Error("no such order")));
      const refusal = await page.run(`return korvanest.invoke("app:get-info", 1).catch((error) => error.message)`);
      assert.match(String(refusal), /no such order/);
      answerWith(async () => () => {});
      assert.equal(await page.run(`return korvanest.invoke("app:get-info").catch(() => "refused")`), "refused");
    },
  },
  {
    name: "carries 64 MiB and a text of 8 million characters without holding up the page",
    async run({ openPage, answerWith }) {
      const page = await openPage("app://-/");
      const text = "سفارش\u{1F9F5}".repeat(1_150_000);
      answerWith(async (_, request) => {
        const { bytes } = request as { bytes: Uint8Array };
        return { text, length: bytes.length, hash: createHash("sha256").update(bytes).digest("hex") };
      });
      const answer = await page.run(`
        const numbers = new Uint32Array(16 << 20);
        for (let index = 0; index < numbers.length; index++) numbers[index] = index;
        const bytes = new Uint8Array(numbers.buffer);
        const hash = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)).toHex();
        let longest = 0;
        let last = performance.now();
        const clock = setInterval(() => { longest = Math.max(longest, performance.now() - last); last = performance.now(); }, 5);
        const answer = await korvanest.invoke("app:get-info", { bytes });
        clearInterval(clock);
        return { longest, isWhole: answer.length === bytes.length && answer.hash === hash, text: answer.text };
      `);
      const { longest, isWhole, text: returned } = answer as { longest: number; isWhole: boolean; text: string };
      assert.ok(isWhole);
      assert.ok(returned === text);
      assert.ok(longest < 3000, `the page stood still for ${Math.round(longest)} ms`);
    },
  },
  {
    name: "delivers pushes in order, however long each is",
    async run({ openPage }) {
      const page = await openPage("app://-/");
      await page.run(
        `globalThis.heard = []; korvanest.on("backup:progress", (payload) => heard.push(payload.length ?? payload));`,
      );
      for (const payload of ["x".repeat(3_000_000), 2, new Uint8Array(400_000), 4]) {
        page.window.page.send("backup:progress", payload);
      }
      assert.deepEqual(await page.runUntil("return heard.length === 4 && heard"), [3_000_000, 2, 400_000, 4]);
    },
  },
  {
    name: "keeps a page from leaving and from opening windows",
    async run({ openPage, shell, refused }) {
      const page = await openPage("app://-/orders");
      const here = () => page.run("return [document.title, location.pathname]");
      for (const url of ["https://example.com/", "mailto:someone@example.com", "about:blank"]) {
        await page.run(`location.href = "${url}"`);
        await page.until(() => refused.navigations.includes(url));
        assert.deepEqual(await here(), ["Till", "/orders"]);
      }
      assert.equal(await page.run(`return open("https://example.com/window")`), null);
      await page.run(`
        const link = Object.assign(document.createElement("a"), { href: "https://example.com/link", target: "_blank" });
        document.body.append(link);
        link.click();
      `);
      await page.until(() => refused.windows.length === 2);
      assert.deepEqual(refused.windows, ["https://example.com/window", "https://example.com/link"]);
      assert.equal(shell.windows().length, 1);

      const arrived = page.nextStart();
      // The page may navigate away before it responds.
      page.run(`location.href = "/customers"`).catch(() => {});
      await arrived;
      assert.deepEqual(await here(), ["Till", "/customers"]);
    },
  },
  {
    name: "refuses permissions, and keeps a page's storage persistent",
    async run({ openPage, refused }) {
      const page = await openPage("app://-/");
      const answers = await page.run(`
        const position = new Promise((resolve) => navigator.geolocation.getCurrentPosition(resolve, ({ code }) => resolve(code)));
        return [await Notification.requestPermission(), await position, await navigator.storage.persist()];
      `);
      assert.deepEqual(answers, ["denied", 1, true]);
      assert.deepEqual(refused.permissions.toSorted(), ["geolocation", "notifications"]);
    },
  },
  {
    name: "lets a page reach nothing outside",
    async run({ openPage }) {
      let reached = 0;
      const outside = createServer((_, response) =>
        response.writeHead(200, { "Access-Control-Allow-Origin": "*" }).end(),
      );
      outside.on("connection", () => reached++);
      await once(outside.listen(0, "127.0.0.1"), "listening");
      const { port } = outside.address() as AddressInfo;
      const page = await openPage("app://-/");
      const answers = await page.run(`
        const failure = (promise) => promise.then(() => "reached", () => "refused");
        const socket = new WebSocket("ws://127.0.0.1:${port}/");
        return [
          await failure(fetch("http://127.0.0.1:${port}/")),
          await failure(fetch("file:///etc/hostname")),
          await failure(new Promise((resolve, reject) => { socket.onopen = resolve; socket.onerror = reject; })),
        ];
      `);
      outside.close();
      assert.deepEqual(answers, ["refused", "refused", "refused"]);
      assert.equal(reached, 0);
    },
  },
  {
    name: "reports when a page has something to show, what it writes to its console, and that it did not load",
    async run({ shell, openPage }) {
      const window = shell.createWindow({ width: 800, height: 600, backgroundColor: "#0b0b0c", purpose: "main" });
      let isReady = false;
      window.onceReadyToShow(() => (isReady = true));
      await new Promise((resolve) => setTimeout(resolve, 300));
      assert.equal(isReady, false);
      const [console, failures]: [string[], string[]] = [[], []];
      window.page.on("console", ({ level, message, source, line }) =>
        console.push(`${level} ${message} ${source} ${line}`),
      );
      window.page.on("load-failed", ({ url, errorCode }) => failures.push(`${url} ${errorCode}`));
      const page = await openPage("app://-/", window);
      await page.until(() => isReady);
      window.show();
      await page.run(`console.warn("low", 3)`);
      await page.until(() => console.length > 0);
      assert.match(console[0] ?? "", /^warning low 3 /);

      await withinLimit("the load to fail", window.page.load("app://-/broken"));
      // Chromium reports "failed" (-2) and Electron "unexpected" (-9).
      assert.match(failures.join(), /^app:\/\/-\/broken -[29]$/);
    },
  },
  {
    name: "ends a window at once",
    async run({ shell, openPage }) {
      const page = await openPage("app://-/");
      const ended = new Promise<void>((resolve) => page.window.onClosed(resolve));
      const allClosed = new Promise<void>((resolve) => shell.app.on("window-all-closed", resolve));
      page.window.destroy();
      await withinLimit("the window to close", Promise.all([ended, allClosed]));
      assert.ok(page.window.isDestroyed() && page.window.page.isDestroyed());
      assert.deepEqual(shell.windows(), []);
    },
  },
  {
    name: "protects secrets",
    async run({ shell }) {
      const secret = "brand pepper گلدوزی";
      const [one, other] = [await shell.secrets.protect(secret), await shell.secrets.protect(secret)];
      assert.deepEqual(await shell.secrets.reveal(one), { text: secret, renew: false });
      assert.ok(!Buffer.from(one).includes("pepper"));
      assert.notDeepEqual(one, other);
    },
  },
];

type Handler = Parameters<Shell["messages"]["handle"]>[1];

export interface Stage {
  readonly shell: Shell;
  readonly refused: { readonly navigations: string[]; readonly windows: string[]; readonly permissions: string[] };
  /** Sets the handler for the page's requests. */
  readonly answerWith: (handler: Handler) => void;
  readonly openPage: (url: string, window?: ShellWindow) => Promise<StagePage>;
  /** Closes what a case has left open. */
  clear(): void;
}
interface StagePage {
  readonly window: ShellWindow;
  /** Runs the body of an async function in the page. */
  run(code: string): Promise<unknown>;
  runUntil(code: string): Promise<unknown>;
  ask(request: unknown): Promise<unknown>;
  /** Resolves when the page's own script runs the next time, in a new document. */
  nextStart(): Promise<void>;
  until(condition: () => boolean): Promise<void>;
}

const PAGE = `<!doctype html><title>Till</title><body>Hello<script src="/page.js"></script>`;
const SCRIPT = `
  korvanest.on("sync:event", async ({ id, code, value }) => {
    const run = Object.getPrototypeOf(async () => {}).constructor("value", code);
    const message = await run(value).then((result) => ({ id, result }), (error) => ({ id, error: String(error) }));
    korvanest.send("log:write", message);
  });
  korvanest.send("log:write", { id: 0 });
`;
const WORKER = `
  fetch("/data.json").then(async (answer) => postMessage((await answer.text()) + " " + answer.headers.get("x-till")));
`;
const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
const POLICY =
  "default-src 'self'; script-src 'self' 'unsafe-eval'; img-src 'self' app://library; frame-src 'none'; worker-src 'self'";

/** Sets up a newly created shell, including everything that must happen before the platform is ready. */
export async function setStage(shell: Shell): Promise<Stage> {
  const refused: Stage["refused"] = { navigations: [], windows: [], permissions: [] };
  const waiting = new Map<string, (message: { result?: unknown; error?: string }) => void>();
  let handler: Handler = async () => {};
  let lastId = 0;

  shell.scheme.register("app", {
    standard: true,
    secure: true,
    supportFetchAPI: true,
    stream: true,
    corsEnabled: false,
  });
  shell.policy.onPageCreated((page) => {
    page.guardNavigation((url) => {
      const isOurs = url.startsWith("app://-/");
      if (!isOurs) refused.navigations.push(url);
      return isOurs;
    });
    page.refuseNewWindows((url) => refused.windows.push(url));
    page.refuseEmbeddedViews(() => {});
  });
  await shell.app.whenReady();
  shell.policy.setResponseHeader("Content-Security-Policy", POLICY);
  shell.policy.setResponseHeader("X-Till", "yes");
  shell.policy.denyPermissions((permission) => refused.permissions.push(permission));
  shell.scheme.handle("app", async ({ url }) => {
    const { host, pathname } = new URL(url);
    const answer = (body: string | Buffer, type: string) => new Response(body, { headers: { "Content-Type": type } });
    if (host === "library") return answer(Buffer.from(PIXEL, "base64"), "image/png");
    if (pathname === "/page.js") return answer(SCRIPT, "text/javascript");
    if (pathname === "/worker.js") return answer(WORKER, "text/javascript");
    if (pathname === "/data.json") return answer(`{"a":1}`, "application/json");
    if (pathname === "/broken") throw new Error("no answer");
    return pathname.includes(".") ? new Response("Not Found", { status: 404 }) : answer(PAGE, "text/html");
  });
  shell.messages.handle("app:get-info", (event, request) => handler(event, request));
  shell.messages.listen("log:write", ({ page }, payload) => {
    const { id, ...message } = payload as { id: number; result?: unknown; error?: string };
    waiting.get(`${page.id} ${id}`)?.(message);
  });

  async function openPage(url: string, known?: ShellWindow): Promise<StagePage> {
    const options = { width: 1024, height: 768, backgroundColor: "#0b0b0c", purpose: "main" } as const;
    const window = known ?? shell.createWindow(options);
    const replyTo = (id: number) =>
      withinLimit(
        "a message from the page",
        new Promise<{ result?: unknown; error?: string }>((resolve) => waiting.set(`${window.page.id} ${id}`, resolve)),
      );
    const runWith = async (code: string, value?: unknown) => {
      const id = ++lastId;
      const answer = replyTo(id);
      window.page.send("sync:event", { id, code, value });
      const { result, error } = await answer;
      if (error !== undefined) throw new Error(error);
      return result;
    };
    const started = replyTo(0);
    await Promise.all([withinLimit(`${url} to load`, window.page.load(url)), started]);
    const page: StagePage = {
      window,
      run: (code) => runWith(code),
      runUntil: (code) => poll(code, () => runWith(code)),
      ask: (request) => runWith(`return await korvanest.invoke("app:get-info", value)`, request),
      async nextStart() {
        await replyTo(0);
      },
      async until(condition) {
        await poll(String(condition), condition);
      },
    };
    return page;
  }

  return {
    shell,
    refused,
    answerWith: (wanted) => void (handler = wanted),
    openPage,
    clear() {
      for (const window of shell.windows()) window.destroy();
      for (const list of Object.values(refused)) list.length = 0;
      handler = async () => {};
    },
  };
}

/**
 * Inside Electron no test runner ends a case that hangs, and it would keep every later case from running. On a busy
 * machine 64 MiB take half a minute.
 */
const WAIT_LIMIT_MS = 50_000;

function withinLimit<T>(what: string, promise: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`Timed out waiting for ${what}`)), WAIT_LIMIT_MS).unref();
    void promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

async function poll(what: string, read: () => unknown): Promise<unknown> {
  const deadline = Date.now() + WAIT_LIMIT_MS;
  while (Date.now() < deadline) {
    const result = await read();
    if (result) return result;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  throw new Error(`Timed out waiting for ${what}`);
}
