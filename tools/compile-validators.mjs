import { Ajv, _ } from "ajv";
import standalone from "ajv/dist/standalone/index.js";

const PRELUDE = `
import { characterCount, isDate, isDateTime, withProblem } from "#shared/registry/validator-runtime.ts";
const FORMATS = { "date-time": isDateTime, date: isDate };
`;

/**
 * Ajv inlines the code that reports each possible error, which is two thirds of its output. It is replaced with a call.
 */
const SPELLED_OUT_PROBLEM =
  /const (err\d+) = \{instancePath(?::(.+?))?,schemaPath:.+?,keyword:("\w+"),params:(\{.*?\})\};if\(vErrors === null\)\{vErrors = \[\1\];\}else \{vErrors\.push\(\1\);\}/g;

/**
 * Returns the source of a module with one validator for each schema. Ajv generates them; this shrinks and modernises
 * them.
 */
export function compileValidators(schemas, digests) {
  const names = Object.keys(schemas);
  const ajv = new Ajv({
    allErrors: true,
    inlineRefs: false,
    messages: false,
    formats: { "date-time": () => true, date: () => true },
    code: { source: true, esm: true, formats: _`FORMATS` },
  });
  const parts = new Map();
  for (const name of names) {
    const { type, properties, required } = schemas[name];
    ajv.addSchema({ type, properties: mapValues(properties, rulesOf), required, additionalProperties: false }, name);
  }

  const functions = new Map();
  const code = standalone
    .default(ajv, Object.fromEntries(names.map((name) => [name, name])))
    .replace('"use strict";', "")
    .replace(/export const (\w+) = (\w+);/g, (_all, name, validator) => (functions.set(name, validator), ""))
    .replaceAll('require("ajv/dist/runtime/ucs2length").default', "characterCount")
    .replaceAll(/params:\{allowedValues: [^}]+\}/g, "params:{}")
    .replace(
      SPELLED_OUT_PROBLEM,
      (_all, _name, path = "instancePath", keyword, params) =>
        `vErrors = withProblem(vErrors, ${path}, ${keyword}, ${params});`,
    )
    .replace(/(const schema\d+ = )(\{.*?\});(?=const |function )/g, (_all, start, schema) => start + namesIn(schema));
  if (/\b(require|eval|Function)\s*\(|\berr\d/.test(code)) {
    throw new Error("Ajv writes its functions in another way than this file expects.");
  }
  const table = names.map((name) => `  ${name}: ${functions.get(name)},\n`).join("");
  return `${PRELUDE}${code.replaceAll("function validate", "\nfunction validate")}

export const VALIDATORS = {\n${table}};
export const COMPILED_SCHEMA_DIGESTS = ${JSON.stringify(digests, null, 2)};
`;

  /** Keeps only a fragment's validation rules, dropping descriptions and the keywords meant for the store. */
  function rulesOf({ description: _text, default: _value, final: _final, multipleOf, items, properties, ...rules }) {
    if (rules.enum) return { type: rules.type, enum: rules.enum };
    if (multipleOf && !(rules.type === "integer" && multipleOf === 1)) rules.multipleOf = multipleOf;
    if (items) rules.items = rulesOf(items);
    if (rules.additionalProperties?.type) rules.additionalProperties = rulesOf(rules.additionalProperties);
    if (!properties) return rules;
    return part({ ...rules, properties: mapValues(properties, rulesOf) });
  }

  /** Identical subschemas share one function: the money schema alone appears more than a hundred times. */
  function part(rules) {
    const text = JSON.stringify(rules);
    if (!parts.has(text)) {
      parts.set(text, `part${parts.size}`);
      ajv.addSchema(rules, parts.get(text));
    }
    return { $ref: parts.get(text) };
  }
}

function mapValues(record, change) {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]));
}

/** Reduces a schema to its field names, which is all that a compiled function reads from it. */
function namesIn(schema) {
  return `${JSON.stringify({ properties: mapValues(JSON.parse(schema).properties ?? {}, () => 1) })};`;
}
