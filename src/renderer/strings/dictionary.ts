/** The same keys in another language: the compiler refuses a table that lacks one or has one too many. */
export type Translated<English> = { readonly [Key in keyof English]: string };

/** The texts of one subject. English defines the keys. */
interface Dictionary<English> {
  readonly en: English;
  readonly fa: Translated<English>;
  readonly ur: Translated<English>;
  /**
   * The sentence for each `constraint` of a `VALIDATION_FAILED` that this subject's writers raise. Write
   * `field.constraint` for one that many subjects share, such as "required".
   */
  readonly constraints?: Readonly<Record<string, NoInfer<keyof English>>>;
}

export const dictionary = <English>(texts: Dictionary<English>): Dictionary<English> => texts;
