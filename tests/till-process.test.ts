import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningTill, startTill } from "./running-till.ts";

/** The running till as a program: what its page can never do, how it starts, and how it ends. */
let till: RunningTill;
beforeAll(async () => {
  till = await startTill({ size: "empty" });
  await till.page.getByRole("heading", { level: 1 }).waitFor();
});
afterAll(() => till?.stop());

/** Runs in the page, with the page's own rights. */
const inPage = <T>(script: string) => till.page.evaluate<T>(script);
const logged = (text: string) => expect.poll(() => till.log(), { timeout: 10_000 }).toContain(text);

test("the page's storage is private and persistent", async () => {
  expect(await inPage("navigator.storage.persisted()")).toBe(true);
  expect(await inPage("isSecureContext && indexedDB.databases().then((all) => all.length > 0)")).toBe(true);
});

test("the page cannot read a file outside its folder", async () => {
  const statusOf = (path: string) => inPage(`fetch(${JSON.stringify(path)}).then((answer) => answer.status)`);
  expect(await statusOf("/icon.svg")).toBe(200);
  expect(await statusOf("/..%2ftill-chromium.mjs")).toBe(403);
  expect(await statusOf("/..%2f..%2fpackage.json")).toBe(403);
  await expect(statusOf("file:///etc/hostname")).rejects.toThrow("Failed to fetch");
  await logged("refused a request outside the renderer root");
});

test("the page reaches no other address, by request, image, socket or script", async () => {
  const { origin } = till.office;
  await expect(inPage(`fetch("https://example.com/")`)).rejects.toThrow("Failed to fetch");
  expect(
    await inPage(`new Promise((done) => {
      const image = new Image();
      image.onload = () => done("loaded");
      image.onerror = () => done("refused");
      image.src = "${origin}/picture.png";
    })`),
  ).toBe("refused");
  // Run later by the page itself, because code that a debugger evaluates is exempt from the policy.
  expect(
    await inPage(`new Promise((done) => setTimeout(() => {
      try { done(eval("1 + 1")); } catch { done("refused"); }
    }))`),
  ).toBe("refused");
});

test("the page cannot leave, open a window or get a permission", async () => {
  const address = till.page.url();
  await inPage(`void (location.href = "https://example.com/")`);
  await logged('blocked navigation url="https://example.com/"');
  expect(till.page.url()).toBe(address);

  expect(await inPage(`window.open("http://example.com/") === null`)).toBe(true);
  await logged('blocked window.open url="http://example.com/"');
  // The till itself opens a hidden window for printing, at any moment.
  const addresses = () =>
    till.page
      .context()
      .pages()
      .map((page) => page.url());
  await expect.poll(() => addresses().filter((url) => !url.startsWith("https://-/"))).toEqual([]);

  expect(await inPage(`Notification.requestPermission()`)).toBe("denied");
  expect(
    await inPage(
      `new Promise((done) => navigator.geolocation.getCurrentPosition(() => done("told"), () => done("refused")))`,
    ),
  ).toBe("refused");
});

test("the page sees three functions of the host, and only the listed channels", async () => {
  expect(await inPage("Object.keys(korvanest).sort()")).toEqual(["invoke", "on", "send"]);
  await expect(inPage(`korvanest.invoke("files:read", {})`)).rejects.toThrow("Unknown IPC channel: files:read");
  expect(await inPage(`korvanest.invoke("device:pair", { code: "" })`)).toMatchObject({
    ok: false,
    error: { errors: [{ code: "VALIDATION_FAILED", params: { field: "code" } }] },
  });
  expect(await inPage(`korvanest.invoke("app:get-info")`)).toMatchObject({ ok: true, value: { isPackaged: false } });
});

test("a second launch exits at once with a failure, and changes nothing", async () => {
  const code = await new Promise((resolve) => till.launchAgain().once("exit", resolve));
  expect(code).toBe(1);
  await logged("another instance is already running; exiting");
  expect(await inPage("document.readyState")).toBe("complete");
});

test("a page that crashes is loaded again", async () => {
  const starts = () => till.log().split("database open").length;
  const before = starts();
  const session = await till.page.context().newCDPSession(till.page);
  session.send("Page.crash").catch(() => {});
  await expect.poll(starts, { timeout: 20_000 }).toBe(before + 1);
});

test("quitting runs every shutdown step", async () => {
  const { page } = till;
  await till.quit();
  // The last step writes this line. A print window that was still warming up may report its end afterwards.
  expect(till.log()).toContain("[app] shutting down\n");
  await expect.poll(() => page.isClosed(), { timeout: 30_000 }).toBe(true);
});
