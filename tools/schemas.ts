// The domain exports that the tools in this folder need.
export { schemaDigest } from "#shared/registry/schema-digest.ts";
export { ALL_SCHEMAS } from "#shared/registry/schemas.ts";
