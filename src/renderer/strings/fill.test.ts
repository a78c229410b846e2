import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { describe, expect, it } from "vitest";
import { fill, fillNodes, plural } from "#ui/strings/fill.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");

describe("fill", () => {
  it("fills every occurrence, but never a placeholder inside a value", () => {
    const text = fill("{name} gives {name} {amount} for {what}", { name: "{amount}", amount: 5 });
    expect(text).toBe("{amount} gives {amount} 5 for {what}");
  });

  it("isolates a value whose direction differs from its sentence", () => {
    const sentence = "{ticket} را {name} در {date} گرفت";
    const text = fill(sentence, { ticket: "001-1042", name: "نرگس", date: "1405/01/02" });
    expect(text).toBe("\u2068001-1042\u2069 را نرگس در 1405/01/02 گرفت");
    expect(fill("{name}: {n}", { name: "نرگس", n: 5 })).toBe("\u2068نرگس\u2069: 5");
  });

  it("does not compile with a placeholder missing", () => {
    // @ts-expect-error The text also wants a total.
    expect(fill(t.trialsSummaryShown, { shown: 3 })).toBe("Showing 3 of {total}");
  });
});

it("puts elements into a sentence", () => {
  const nodes = fillNodes(t.clothRestockRow, {
    garment: createElement("b", null, "T3-0046-2"),
    len: 2.5,
    name: "Lawn",
  });
  expect(renderToStaticMarkup(createElement("p", null, nodes))).toBe("<p><b>T3-0046-2</b> — 2.5 of Lawn</p>");
});

it("picks the sentence of a count", () => {
  const late = (n: number) => plural("fa", n, "1 لباس", "{n} لباس");
  expect([0, 1, 2].map(late)).toEqual(["0 لباس", "1 لباس", "2 لباس"]);
});
