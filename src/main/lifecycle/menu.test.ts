import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createSession } from "#main/auth/session.ts";
import { buildModeOf } from "#main/dev/build-mode.ts";
import { applyApplicationMenu } from "#main/lifecycle/menu.ts";
import type { MenuDefinition, Shell } from "#main/shell/shell.ts";
import { pairedTerminal } from "#main/testing/session.ts";

function startTill({ isPackaged = true, folder = mkdtempSync(join(tmpdir(), "till-menu-")) } = {}) {
  let view: MenuDefinition | undefined;
  const tools = { areOpen: false };
  const shell = {
    app: { isPackaged },
    setMenu: (menus: readonly MenuDefinition[]) => (view = menus.at(-1)),
    windows: () => [{ page: { closeDevTools: () => (tools.areOpen = false) } }],
  } as unknown as Shell;
  const session = createSession(pairedTerminal(folder));
  applyApplicationMenu(shell, buildModeOf(shell, undefined), session);
  return {
    folder,
    session,
    tools,
    offersDevTools: () => view?.items.includes("toggleDevTools") && !view.disabled?.includes("toggleDevTools"),
    signIn: (role: string) =>
      session.signIn({
        password: "right",
        passwordHash: "hash",
        user: { userId: role, storeIds: ["bazaar"], role, name: role, username: role },
      }),
  };
}

test("an installed till offers the developer tools to a manager only, and closes them when the manager leaves", async () => {
  const till = startTill();
  expect(till.offersDevTools()).toBe(false);
  for (const leave of [() => till.signIn("cashier"), till.session.signOut]) {
    await till.signIn("store_manager");
    expect(till.offersDevTools()).toBe(true);
    till.tools.areOpen = true;
    await leave();
    expect([till.offersDevTools(), till.tools.areOpen]).toEqual([false, false]);
  }
});

test("a restored session opens them only once it is confirmed", async () => {
  const before = startTill();
  await before.signIn("brand_admin");
  const till = startTill({ folder: before.folder });
  await till.session.readSession();
  expect(till.offersDevTools()).toBe(false);
  await till.session.confirmSession();
  expect(till.offersDevTools()).toBe(true);
});

test("somebody who is no longer a manager loses them at once, and for good", async () => {
  const till = startTill();
  const { session } = await till.signIn("store_manager");
  await till.session.confirmSession({ ...session.user, role: "cashier" });
  expect(till.offersDevTools()).toBe(false);
  const restarted = startTill({ folder: till.folder });
  expect(await restarted.session.confirmSession()).toMatchObject({ user: { role: "cashier" } });
  expect(restarted.offersDevTools()).toBe(false);
});

test("a development build always offers them", () => {
  expect(startTill({ isPackaged: false }).offersDevTools()).toBe(true);
});
