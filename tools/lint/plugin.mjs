// Our own rules for the linter.
import { existsSync, readFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { importProblem, resolve } from "./rooms.mjs";

/** Checks the table in rooms.mjs. It sees every kind of import, also `import()` and those of types. */
const imports = {
  create(context) {
    const file = fileOf(context);
    const check = ({ source }) => {
      // An `export` without `from` has no source, and `import(name)` has no fixed text. Both are
      // passed over.
      const message = typeof source?.value === "string" && importProblem(file, source.value);
      if (message) context.report({ node: source, message });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      TSImportType: check,
    };
  },
};

/**
 * The linter's own `import/no-cycle` does not follow `import()`. Every cycle that it misses contains one, so start
 * there.
 */
const noLazyCycle = {
  create(context) {
    const file = fileOf(context);
    return {
      ImportExpression({ source }) {
        const target = typeof source.value === "string" && resolve(file, source.value);
        // Searches from the imported file back to this one. If a.ts has `import("./b.ts")` and
        // b.ts imports a.ts, the chain is b.ts, a.ts and the message shows a.ts → b.ts → a.ts.
        const chain = target && chainOfImports(context.cwd, target, file, new Set());
        if (chain) context.report({ node: source, message: `A circle of imports: ${[file, ...chain].join(" → ")}` });
      },
    };
  },
};

const noComputerClock = {
  create(context) {
    const report = (node) =>
      context.report({
        node,
        message: "This computer's clock may be years behind. Take the time from `#shared/utils/current-time.ts`.",
      });
    return {
      // `new Date(value)` stays allowed, since it only converts a time that the caller already
      // has.
      NewExpression: (node) => node.callee.name === "Date" && node.arguments.length === 0 && report(node),
      MemberExpression: (node) => node.object.name === "Date" && node.property.name === "now" && report(node),
    };
  },
};

export default {
  meta: { name: "rooms" },
  rules: { imports, "no-lazy-cycle": noLazyCycle, "no-computer-clock": noComputerClock },
};

/**
 * The table in rooms.mjs uses paths from the project's root with forward slashes, also on Windows.
 */
const fileOf = ({ cwd, filename }) => relative(cwd, filename).split(sep).join("/");

/**
 * Goes depth first and returns the files from `from` to `to`, or `undefined` when no path exists.
 * All branches share `seen`, so each file is read at most once and a circle elsewhere cannot trap
 * the search.
 */
function chainOfImports(root, from, to, seen) {
  if (from === to) return [to];
  if (seen.has(from) || !existsSync(join(root, from))) return undefined;
  seen.add(from);
  // Searches the text for double-quoted specifiers that start with `#` or `.`, so packages are not
  // followed.
  for (const [, specifier] of readFileSync(join(root, from), "utf8").matchAll(
    /(?:from |import\s*\(?\s*)"([#.][^"]+)"/g,
  )) {
    const next = resolve(from, specifier);
    const rest = next && chainOfImports(root, next, to, seen);
    if (rest) return [from, ...rest];
  }
  return undefined;
}
