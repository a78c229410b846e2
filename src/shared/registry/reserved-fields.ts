/** Members of the local store's document objects, which would hide a stored field of the same name. */
export const RESERVED_TOP_LEVEL_FIELDS: readonly string[] = [
  "collection",
  "deleted",
  "destroy",
  "get",
  "modify",
  "patch",
  "populate",
  "primary",
  "remove",
  "revision",
  "synced",
  "toJSON",
  "update",
  "$",
  "$$",
  "_attachments",
  "_meta",
  "_rev",
];

/** The only names with a leading underscore that a stored document may carry. */
export const ALLOWED_UNDERSCORE_FIELDS: readonly string[] = ["_id", "_deleted"];
