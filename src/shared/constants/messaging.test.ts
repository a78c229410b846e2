import { expect, it } from "vitest";
import { checkSmsSentences, SMS_SENTENCES, unknownSmsTokens } from "#shared/constants/messaging.ts";

it.each([
  ["Welcome, {customer-name}.", []],
  ["Hello {Customer-Name}", ["Customer-Name"]],
  ["{} {x} {x}", ["", "x", "x"]],
  ["{a{b}} and a lone {", ["b"]],
  ["{constructor}", ["constructor"]],
])("lists the unknown tokens in %j", (sentence, unknown) => {
  expect(unknownSmsTokens(sentence)).toEqual(unknown);
});

it("refuses built-in wording that is empty or names an unknown token", () => {
  const withWelcome = (ur: string) => ({ ...SMS_SENTENCES, welcome: { ...SMS_SENTENCES.welcome, ur } });
  expect(() => checkSmsSentences(withWelcome(" "))).toThrow(
    "SMS_SENTENCES.welcome.ur is empty; every kind needs wording.",
  );
  expect(() => checkSmsSentences(withWelcome("{name} {shop}"))).toThrow(
    "SMS_SENTENCES.welcome.ur names unknown token(s): name, shop.",
  );
});
