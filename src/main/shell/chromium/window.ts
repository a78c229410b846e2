import { constants } from "node:os";
import type { Browser, BrowserEnd, Target } from "#main/shell/chromium/browser.ts";
import type { Protocol } from "#main/shell/chromium/connection.ts";
import type { ChromiumPage } from "#main/shell/chromium/page.ts";
import type { ShellWindow, WindowOptions } from "#main/shell/shell.ts";

export interface ChromiumWindow extends ShellWindow {
  readonly page: ChromiumPage;
  readonly browser: Browser;
  readonly options: WindowOptions;
  title(): string | null;
  /** Called when the browser has crashed. */
  lose(end: BrowserEnd, opensAgain: boolean): void;
  /** Called when the user closed the window, or the browser could not be started. */
  close(): void;
}

export function createWindow(options: WindowOptions, browser: Browser, page: ChromiumPage): ChromiumWindow {
  const closedListeners: (() => void)[] = [];
  let title = options.title ?? null;
  let isClosed = false;
  let attempt = 0;

  async function open(): Promise<void> {
    const thisAttempt = ++attempt;
    try {
      const target = await browser.openWindow(options);
      if (isClosed) closeTarget(target);
      else {
        await applySize(target);
        await page.attach(target);
        if (!browser.isHeadless) fitToScreen(target).catch(() => {});
      }
    } catch {
      // If the browser crashed meanwhile, a newer attempt is already running.
      if (isClosed || thisAttempt !== attempt) return;
      page.emitGone({ reason: "launch-failed", exitCode: -1 });
      close();
    }
  }

  /** A headless window's size must be emulated. A window on a screen can only be resized after it has opened. */
  async function applySize(target: Target): Promise<void> {
    const { width, height } = options;
    if (!browser.isHeadless) await setBounds(target, () => ({ width, height }));
    else
      await target.send("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: 0, mobile: false });
  }

  /** Only a running page knows how large the screen is. */
  async function fitToScreen(target: Target): Promise<void> {
    const { result } = await target.send("Runtime.evaluate", {
      expression:
        "({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })",
      returnByValue: true,
    });
    const area = result.value as { left: number; top: number; width: number; height: number };
    if (options.width <= area.width && options.height <= area.height) return;
    const [width, height] = [Math.min(options.width, area.width), Math.min(options.height, area.height)];
    await setBounds(target, () => ({ ...area, width, height }));
  }

  async function setBounds(
    target: Target,
    change: (known: Protocol.Browser.Bounds) => Protocol.Browser.Bounds,
  ): Promise<void> {
    const { windowId, bounds } = await target.sendToBrowser("Browser.getWindowForTarget", { targetId: target.id });
    await target.sendToBrowser("Browser.setWindowBounds", { windowId, bounds: change(bounds) });
  }

  function closeTarget(target: Target): void {
    target.sendToBrowser("Target.closeTarget", { targetId: target.id }).catch(() => {});
  }

  function close(): void {
    if (isClosed) return;
    isClosed = true;
    page.close();
    for (const listener of closedListeners) listener();
  }

  /** Errors from a window that has just closed are ignored. */
  const withTarget = (act: (target: Target) => Promise<unknown>) => {
    const target = page.target();
    if (target && !isClosed) act(target).catch(() => {});
  };
  const show = () => {
    if (options.purpose !== "print") withTarget((target) => target.send("Page.bringToFront"));
  };

  page.onceClosed(close);
  void open();

  return {
    page,
    browser,
    options,
    title: () => title,
    lose(end, opensAgain) {
      const exitCode = end.exitCode ?? (end.signal ? 128 + constants.signals[end.signal] : -1);
      page.emitGone({ reason: end.signal === "SIGKILL" ? "killed" : "crashed", exitCode });
      if (opensAgain) void open();
      else close();
    },
    close,
    show,
    // The browser has shown it already, behind the window in use.
    showInactive() {},
    focus: show,
    isMinimized: () => page.isHidden(),
    restore: () => withTarget((target) => setBounds(target, () => ({ windowState: "normal" }))),
    moveBy: (right, down) =>
      withTarget((target) => setBounds(target, ({ left = 0, top = 0 }) => ({ left: left + right, top: top + down }))),
    isDestroyed: () => isClosed,
    destroy() {
      withTarget(async (target) => closeTarget(target));
      close();
    },
    pinTitle(pinned) {
      title = pinned;
      page.sendSettings();
    },
    onceReadyToShow: (listener) => page.oncePainted(listener),
    onClosed: (listener) => void closedListeners.push(listener),
  };
}
