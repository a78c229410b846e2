// Records the schemas of new versions. A recorded version can never change, because tills hold documents written with
// it. Until the first release, `--rebase` overwrites it anyway.
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { importTs } from "./import-ts.mjs";
import { ROOT } from "./root.mjs";

const FILE = join(ROOT, "src/shared/registry/schema-record.json");
const isRebase = process.argv.includes("--rebase");
const isReleased = !JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8")).version.startsWith("0.");

// The program checks its declarations when it loads them, and refuses what does not agree.
await importTs("src/shared/load.ts").catch(({ message }) => fail(message));
const { findSchemaChanges, describeSchemaChange } = await importTs("src/shared/registry/schema-record.ts");
const record = JSON.parse(readFileSync(FILE, "utf8"));
const changes = findSchemaChanges(record);
const rewritten = changes.filter((change) => change.isRewritten);

if (rewritten.length > 0 && !isRebase) fail(rewritten.map(describeSchemaChange).join("\n"));
if (rewritten.length > 0 && isReleased) fail("Tills in shops hold documents under these versions: --rebase is over.");

for (const { collection, version, text } of changes) {
  record[collection] = { ...record[collection], [version]: text };
  console.log(`Accepted ${collection} ${version}.`);
}
if (changes.length > 0) writeFileSync(FILE, `${JSON.stringify(record, null, 2)}\n`);

function fail(message) {
  console.error(message);
  process.exit(1);
}
