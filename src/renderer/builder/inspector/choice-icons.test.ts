import { expect, test } from "vitest";
import { PARAMS } from "#pattern/template/params.ts";
import { iconFor } from "#ui/builder/inspector/choice-icons.ts";

// Icons are chosen by the options' wording, so rewording an option can give it another's icon.
test("only choices of appearance have icons, and the options of one choice have different icons", () => {
  const iconsByKey = PARAMS.map(({ key, options = [] }) => ({
    key,
    icons: options.flatMap(({ label }) => iconFor(key, label)?.innerHTML ?? []),
  })).filter(({ icons }) => icons.length > 0);
  expect(Object.fromEntries(iconsByKey.map(({ key, icons }) => [key, new Set(icons).size]))).toEqual({
    yokeField: 4,
    pocketShape: 3,
    pocketFill: 5,
    flankMotifs: 4,
    hemStyle: 4,
    hemCapArt: 1,
    backNeckShape: 2,
    backHem: 1,
  });
});
