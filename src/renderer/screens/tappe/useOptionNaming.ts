import { optionNaming } from "#pattern/design/set-choice.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { useTappeFields, useTappeSets } from "#ui/features/tappe/tappe-reads.ts";

/** Returns the option of the order form that would no longer find the design under another name, or once it is retired. */
export function useOptionNaming({ name, active }: Pick<TappeSet, "name" | "active">): string | undefined {
  const sets = useTappeSets();
  const questions = useTappeFields();
  return active && sets && questions.status === "ready" ? optionNaming(name, sets, questions.fields) : undefined;
}
