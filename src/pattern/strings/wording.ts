/** Persian nouns stay singular after a number, so Persian seldom needs a form of its own for a count `n` of exactly 1. */
export type Wordings = Readonly<
  Record<string, readonly [english: string, persian: string, englishForOne?: string, persianForOne?: string]>
>;
