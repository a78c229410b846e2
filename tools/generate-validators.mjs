// Compiles every collection's schema into a plain function, because a page may not generate code at run time. Must run
// before a build, the type check and the tests. It loads the schemas only when a source of the domain has changed, and
// compiles only when a schema has.
import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { importTs } from "./import-ts.mjs";
import { ROOT } from "./root.mjs";

const DOMAIN = join(ROOT, "src/shared");
const FOLDER = join(DOMAIN, "generated");
const MODULE = join(FOLDER, "validators.js");

const DECLARATION = `import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { SchemaProblem } from "#shared/registry/validator-runtime.ts";

export interface CompiledValidator {
  (document: unknown): boolean;
  /** The errors from the last call. */
  readonly errors: readonly SchemaProblem[] | null;
}

export declare const VALIDATORS: Readonly<Record<AnyCollectionName, CompiledValidator>>;

/** The digest of the schema from which each validator was compiled. */
export declare const COMPILED_SCHEMA_DIGESTS: Readonly<Record<AnyCollectionName, string>>;
`;

const sources = `// Sources ${digestOf([...sourcesOfTheDomain(), ...generatorSources()])}`;
const [oldSources, oldSchemas, ...oldLines] = previousModule().split("\n");

if (sources !== oldSources) {
  const { ALL_SCHEMAS, schemaDigest } = await importTs("tools/schemas.ts");
  const digests = Object.fromEntries(
    Object.entries(ALL_SCHEMAS).map(([collection, schema]) => [collection, schemaDigest(schema)]),
  );
  const schemas = `// Schemas ${digestOf([JSON.stringify(digests), ...generatorSources()])}`;
  const lines = schemas === oldSchemas ? oldLines : await compile(ALL_SCHEMAS, digests);
  mkdirSync(FOLDER, { recursive: true });
  writeFileSync(join(FOLDER, "validators.d.ts"), DECLARATION);
  writeFileSync(MODULE, [sources, schemas, ...lines].join("\n"));
}

async function compile(schemas, digests) {
  console.log("Compiling the validators …");
  const { compileValidators } = await import("./compile-validators.mjs");
  return [compileValidators(schemas, digests)];
}

function previousModule() {
  try {
    return readFileSync(MODULE, "utf8");
  } catch {
    return "";
  }
}

function sourcesOfTheDomain() {
  return readdirSync(DOMAIN, { recursive: true })
    .filter((path) => path.endsWith(".ts") && !path.endsWith(".test.ts") && !path.startsWith("generated"))
    .map((path) => readFileSync(join(DOMAIN, path)));
}

/** The other inputs that affect the generated module: the two tools, and the packages' versions. */
function generatorSources() {
  const files = ["tools/generate-validators.mjs", "tools/compile-validators.mjs", "package.json"];
  return files.map((path) => readFileSync(join(ROOT, path)));
}

function digestOf(texts) {
  const hash = createHash("sha256");
  for (const text of texts) hash.update(text);
  return hash.digest("hex");
}
