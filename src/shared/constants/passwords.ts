/** Recorded beside each hash, so that a credential moves to a newer algorithm when it is next used. */
export const PASSWORD_HASH_ALGORITHMS = ["argon2id"] as const;

/** `memorySize` is in KiB. A stored hash with any lower cost is made again at the next sign-in. */
export const ARGON2_PARAMS = { memorySize: 19_456, iterations: 2, parallelism: 1 } as const;
export const PASSWORD_SALT_BYTES = 16;
export const PASSWORD_HASH_LENGTH = 32;
