/** Persian nouns stay singular after a number, so only English has a form for a count `n` of exactly 1. */
export type Wordings = Readonly<Record<string, readonly [english: string, persian: string, englishForOne?: string]>>;
