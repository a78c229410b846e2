/** Persian nouns stay singular after a number, so Persian seldom needs a separate form for a count `n` of 1. */
export type Wordings = Readonly<
  Record<string, readonly [english: string, persian: string, englishForOne?: string, persianForOne?: string]>
>;
