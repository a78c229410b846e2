/** The same keys in another language: the compiler refuses a table that lacks one or has one too many. */
export type Translated<English> = { readonly [Key in keyof English]: string };
