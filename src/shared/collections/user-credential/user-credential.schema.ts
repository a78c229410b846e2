/*
 * Defines the stored shape of a user's credential, which is a row of its own beside the user's.
 * Revoking a credential changes its row and does not remove it, since the change itself has to
 * reach the other terminals.
 */
import { MAX_PASSWORD_HASH_LENGTH } from "#shared/constants/field-limits.ts";
import { PASSWORD_HASH_ALGORITHMS } from "#shared/constants/passwords.ts";
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  enumProperty,
  finalIdProperty,
  liveIndex,
  optionalBrandScopedProperties,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * An encoded argon2id hash, or the empty string. A plain password cannot match, so none can be stored, even by
 * replication.
 */
const PASSWORD_HASH_PATTERN = String.raw`^$|^\$argon2id\$v=\d{1,3}\$m=\d+,t=\d+,p=\d+\$[A-Za-z0-9+/]+\$[A-Za-z0-9+/]+$`;

/**
 * The pattern expects the usual encoded form, such as `$argon2id$v=19$m=65536,t=3,p=4$` followed
 * by the salt, another `$` and the hash, both in base64 without `=` padding. It is tied to
 * argon2id, so adding another algorithm to the list is not enough: the pattern must admit its
 * hashes as well. `mustChangePassword` and the brand may be absent.
 */
export const userCredentialSchema = defineSchema({
  title: "user_credentials",
  description: "The password hash of one user, kept apart so that it never travels with a list of users.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...auditableProperties(),
    ...optionalBrandScopedProperties(),
    userId: finalIdProperty(),
    passwordHash: {
      type: "string",
      maxLength: MAX_PASSWORD_HASH_LENGTH,
      pattern: PASSWORD_HASH_PATTERN,
      description: "Empty once revoked: the row stays to carry the erasure to every terminal.",
    },
    algorithm: enumProperty(PASSWORD_HASH_ALGORITHMS, "Lets a hash made by an older one be renewed at sign-in."),
    passwordUpdatedAt: timestampProperty("When the password was last set; passwords never expire."),
    mustChangePassword: { type: "boolean", description: "Set with a temporary password, which must not stay." },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "userId",
    "passwordHash",
    "algorithm",
    "passwordUpdatedAt",
  ],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("userId"), liveIndex("brandId")],
});

export type UserCredential = DocumentOf<typeof userCredentialSchema>;
