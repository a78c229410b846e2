import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";

const ROOT = join(import.meta.dirname, "..", "..");

const REFUSED = [
  ["src/shared", "react"],
  ["src/shared", "rxjs"],
  ["src/shared", "node:fs"],
  ["src/shared", "#ui/db/ids.ts"],
  ["src/shared/utils", "../../renderer/db/ids.ts"],
  ["src/shared", "#shared/utils/index.ts"],
  ["src/bridge", "#main/log/logger.ts"],
  ["src/pattern/design", "#bridge/channels.ts"],
  ["src/pattern/geometry", "#pattern/template/sheet.ts"],
  ["src/pattern/template", "#pattern/render/lanes.ts"],
  ["src/pattern/render", "#pattern/export/svg.ts"],
  ["src/pattern/trace", "#pattern/template/sheet.ts"],
  ["src/main/print", "electron"],
  ["src/main/shell/electron", "#ui/App.tsx"],
  ["src/main", "#dev/shop/build-shop.ts"],
  ["src/print", "#ui/db/ids.ts"],
  ["src/renderer/utils", "#ui/strings/fill.ts"],
  ["src/renderer/strings", "#ui/components/cn.ts"],
  ["src/renderer/components", "#ui/db/customers/tags.ts"],
  ["src/renderer/db", "#ui/screens/sync/SyncScreen.tsx"],
  ["src/renderer/db", "react"],
  ["src/renderer/db", "#pattern/render/lanes.ts"],
  ["src/renderer/db/orders", "#ui/db/testing/till.ts"],
  ["src/renderer/papers", "#ui/db/ids.ts"],
  ["src/renderer/images", "#ui/strings/fill.ts"],
  ["src/renderer/builder/canvas", "react"],
  ["src/renderer/builder", "#ui/db/ids.ts"],
  ["src/renderer/hooks", "#ui/features/payments/PaymentDialog.tsx"],
  ["src/renderer/routes", "#ui/screens/sync/SyncScreen.tsx"],
  ["src/renderer/features/payments", "#ui/screens/sync/SyncScreen.tsx"],
  ["src/renderer/screens/orders", "#ui/screens/customers/CustomerForm.tsx"],
  ["src/renderer/screens/orders", "#main/services.ts"],
  ["src/renderer/unknown", "#shared/errors.ts"],
  ["dev/shop", "#ui/db/ids.ts"],
] as const;

const ALLOWED = [
  ["src/renderer/db/orders", "#pattern/design/capture.ts"],
  ["src/renderer/screens/sign-in", "#ui/screens/shell/ProductMark.tsx"],
  ["src/renderer/features/tags", "#print/primitives/Barcode.tsx"],
  ["src/main/shell/electron", "electron"],
  ["dev/shop", "#main/auth/argon2.ts"],
] as const;

const planted = (kind: string, cases: readonly (readonly [string, string])[]) =>
  cases.map(([folder, specifier], at) => [`${folder}/${kind}${at}.ts`, `import "${specifier}";`] as const);

const WRONG = [
  ...planted("refused", REFUSED),
  ["src/shared/lazy.ts", 'export const load = () => import("#ui/db/ids.ts");'],
  ["src/shared/typed.ts", 'export type Id = import("#ui/db/ids.ts").Id;'],
  ["src/shared/passed-on.ts", 'export * from "#ui/db/ids.ts";'],
  ["src/shared/lazy-circle.ts", 'export const load = () => import("./lazy-back.ts");'],
  ["src/shared/type-circle.ts", 'import type { B } from "./type-back.ts"; export type A = B[];'],
  ["src/main/instant.ts", "export const at = new Date();"],
  ["src/main/milliseconds.ts", "export const at = Date.now();"],
  ["src/shared/type-back.ts", 'import type { A } from "./type-circle.ts"; export type B = { a: A };'],
] as const;
const RIGHT = [
  ...planted("allowed", ALLOWED),
  ["src/renderer/components/button.test.ts", 'import "#ui/db/testing/till.ts";'],
  ["src/main/known-instant.ts", "export const at = new Date(0);"],
  ["src/shared/lazy-back.ts", 'import "./lazy-circle.ts";'],
] as const;

const tree = mkdtempSync(join(tmpdir(), "till-lint-"));
afterAll(() => rmSync(tree, { recursive: true, force: true }));
beforeAll(() => {
  const config = JSON.parse(readFileSync(join(ROOT, ".oxlintrc.json"), "utf8"));
  const plantedConfig = { ...config, options: {}, jsPlugins: [join(ROOT, config.jsPlugins[0])] };
  for (const [file, text] of [...WRONG, ...RIGHT, [".oxlintrc.json", JSON.stringify(plantedConfig)] as const]) {
    mkdirSync(dirname(join(tree, file)), { recursive: true });
    writeFileSync(join(tree, file), text);
  }
});

it("refuses exactly the imports that leave their room or create a cycle, and the computer's own clock", () => {
  const linter = join(ROOT, "node_modules", "oxlint", "bin", "oxlint");
  const { stdout } = spawnSync(process.execPath, [linter, "--format=json"], { cwd: tree, encoding: "utf8" });
  const found: { code: string; filename: string }[] = JSON.parse(stdout).diagnostics;
  const refused = found.filter(({ code }) => /^rooms|no-cycle/.test(code)).map(({ filename }) => filename);
  expect([...new Set(refused)].sort()).toEqual(WRONG.map(([file]) => file).sort());
});
