// Pictures of every screen, for a person to look at: tests/screenshots/README.md.
import { parseArgs } from "node:util";
import { installPackages, prepareBrowser, run } from "./prepare.mjs";
import { ROOT } from "./root.mjs";

const { values } = parseArgs({
  options: { readme: { type: "boolean" }, shop: { type: "string" }, scene: { type: "string" } },
});

installPackages();
await prepareBrowser();
run("node", ["tools/build.mjs"]);

const file = values.readme ? "readme.shots" : "all.shots";
run("npx", ["vitest", "run", "--config", "tests/screenshots/vitest.config.ts", "--root", ROOT, file], {
  env: { ...process.env, SHOTS_SHOP: values.shop ?? "", SHOTS_SCENE: values.scene ?? "" },
});
