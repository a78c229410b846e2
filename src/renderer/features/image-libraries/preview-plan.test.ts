/*
 * Checks planPreview and libraryImageUrl against small lists of layers. The plan helper supplies
 * the answers, maps only the parts library and takes the layers; asked builds a layer that reads a
 * field, fixed one that names its own library and code.
 */
import { expect, test } from "vitest";
import { answering } from "#pattern/testing/documents.ts";
import { libraryImageUrl, planPreview } from "#ui/features/image-libraries/preview-plan.ts";

const plan = (layers: Parameters<typeof planPreview>[0]["layers"]) =>
  planPreview({
    ...answering({ collar: " A 1 ", width: 12, cuff: ["x", "y"] }, { imageLibrary: "parts" }),
    layers,
    mappedLibraries: new Set(["parts"]),
    fallbackLabel: "?",
  });
const asked = (fieldId: string) => ({ id: fieldId, kind: "dynamic" as const, fieldId });
const fixed = (id: string, imageLibrary: string, imageCode: string) => ({
  id,
  kind: "static" as const,
  imageLibrary,
  imageCode,
});

test("each layer becomes a picture or says why not", () => {
  const { parts, gaps } = plan([
    asked("collar"),
    fixed("body", "parts", "B"),
    asked("width"),
    asked("cuff"),
    asked("gone"),
    fixed("blank", "parts", " "),
  ]);
  expect(parts.map(libraryImageUrl)).toEqual([
    "app://library/parts/A%201",
    "app://library/parts/B",
    "app://library/parts/12",
  ]);
  // The list answer of cuff gives no single code, so that layer is unfilled. No field matches
  // gone, and the code of blank trims to nothing, so both are misconfigured.
  expect(gaps.map(({ layerId, reason }) => [layerId, reason])).toEqual([
    ["cuff", "unfilled"],
    ["gone", "misconfigured"],
    ["blank", "misconfigured"],
  ]);
});

test("a library without a folder is named once", () => {
  expect(plan([fixed("a", "lace", "1"), fixed("b", "lace", "2")]).unmappedLibraries).toEqual(["lace"]);
});
