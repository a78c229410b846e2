// What the tools beside this file need of the domain.
export { schemaDigest } from "#shared/registry/schema-digest.ts";
export { ALL_SCHEMAS } from "#shared/registry/schemas.ts";
