import type { Actor, Draft, ShopBuilder } from "#dev/shop/builder.ts";
import type { FormField, OrderForm } from "#dev/shop/order-form.ts";
import { MOTIFS, STRIPS, type TileDrawing } from "#dev/shop/tile-drawings.ts";
import { drawingKeyOf } from "#shared/collections/garment-design/drawing-key.ts";
import type { GarmentDesign } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";

const TEMPLATE = { templateId: "balochi-set", templateVersion: 1 };
/** The group of a set's bindings that names the question by whose answer the set itself is chosen. */
const SET_CHOICE = "@set";
/** Sets are drawn at this size, in wajab, unless the order says otherwise. */
export const USUAL_SET_SIZE = 5;

/** In the order of the form's choices. */
const SETS: readonly Readonly<Record<string, number>>[] = [
  { yokeField: 1, pocketCount: 3, hemStyle: 1 },
  { yokeField: 1, pocketCount: 3, flankMotifs: 2, hemStyle: 3, shalwarPeaks: 1 },
  { yokeCorner: 1, pocketShape: 1, separateTriangle: 1, pocketStem: 1, hemStyle: 2, aasteenLanes: 4, shalwarLanes: 3 },
];

export type PatternLibrary = ReturnType<typeof collectPatterns>;

/** The embroidery patterns of the line `tappe`, bound to the questions of its form. */
export function collectPatterns(shop: ShopBuilder, author: Actor, form: OrderForm) {
  const questions = form.flatMap(({ fields }) => fields);
  const setChoice = questions.find(({ description }) => description.type === "SELECT" && description.meaning);
  const sizeQuestion = questions.find(({ description }) => description.type === "NUMBER" && description.meaning);
  const laneQuestions = questions.flatMap(({ field, description }) =>
    description.type === "TEXT" && description.lane !== undefined
      ? [{ fieldId: field.id, lane: description.lane }]
      : [],
  );
  const strips = STRIPS.map((drawing) => draw("strip", drawing));
  const motifs = MOTIFS.map((drawing) => draw("motif", drawing));
  const [centreStrip] = strips;
  const [medallion, spot, cap] = motifs;
  if (!setChoice || !centreStrip || !medallion || !spot || !cap) throw new Error("The pattern library is incomplete.");

  const sets = setChoice.options.map(({ option }, index) =>
    shop.add("tappe_sets", shop.since, author, {
      ...TEMPLATE,
      name: option.label,
      businessLine: "tappe",
      params: Object.entries(SETS[index] ?? {}).map(([key, value]) => ({ key, value })),
      groupBindings: [
        ...(index === 0 ? [{ groupId: SET_CHOICE, source: "field" as const, fieldId: setChoice.field.id }] : []),
        ...laneQuestions.flatMap(({ fieldId, lane }) => [
          { groupId: `ring-${lane}`, source: "field" as const, fieldId },
          { groupId: `band-${lane}`, source: "field" as const, fieldId },
        ]),
        { groupId: "centre", source: "fixed", tileId: centreStrip.id },
        { groupId: "yoke-fill", source: "fixed", tileId: spot.id },
        { groupId: "pocket-fill", source: "fixed", tileId: medallion.id },
        { groupId: "flank", source: "fixed", tileId: spot.id },
        { groupId: "buti", source: "fixed", tileId: spot.id },
        { groupId: "cap", source: "fixed", tileId: cap.id },
      ],
      paramBindings: sizeQuestion ? [{ paramKey: "wajab", fieldId: sizeQuestion.field.id }] : [],
      linkMap: [],
      locked: [],
      unit: "mm",
      includeOutlines: false,
      exportOptions: { infoBlock: true, cropMarks: false, workspaceGuides: false },
      isDefault: index === 0,
      active: true,
    }),
  );
  return { sets, tiles: [...strips, ...motifs], stripCodes: strips.map(({ code }) => code) };

  function draw(kind: "strip" | "motif", { names, ...drawing }: TileDrawing): Draft<"tappe_tiles"> {
    const name = names[shop.description.language satisfies LanguageCode];
    return shop.add("tappe_tiles", shop.since, author, { ...drawing, kind, name, active: true });
  }
}

type DesignContent = Pick<
  GarmentDesign,
  "setId" | "setName" | "templateId" | "templateVersion" | "state" | "tiles" | "codes" | "drawingKey"
>;

/** The sheet that the set draws for the codes chosen on a garment. */
export function designFor(
  { sets, tiles }: PatternLibrary,
  setName: string,
  codeOf: (fieldId: string) => string | undefined,
): DesignContent | undefined {
  const set = sets.find(({ name }) => name === setName);
  if (!set) return undefined;

  const codes: { groupId: string; code: string; found: true }[] = [];
  const groupAssignments = set.groupBindings.flatMap(({ groupId, source, fieldId, tileId }) => {
    if (groupId === SET_CHOICE) return [];
    const code = source === "field" && fieldId !== undefined ? codeOf(fieldId) : undefined;
    const tile = tiles.find((candidate) => (code === undefined ? candidate.id === tileId : candidate.code === code));
    if (code !== undefined && tile) codes.push({ groupId, code, found: true });
    return [{ groupId, ...(tile && { tileId: tile.id }) }];
  });
  const drawn = new Set(groupAssignments.map(({ tileId }) => tileId));
  const drawnTiles = tiles
    .filter(({ id }) => drawn.has(id))
    .map(({ id, code, kind, widthUnits, heightUnits, paths }) => ({ id, code, kind, widthUnits, heightUnits, paths }));

  const drawingKey = drawingKeyOf(
    set.id,
    {
      templateId: set.templateId,
      params: Object.fromEntries(set.params.map(({ key, value }) => [key, value])),
      groupAssignments: Object.fromEntries(groupAssignments.map(({ groupId, tileId }) => [groupId, tileId ?? null])),
      includeOutlines: set.includeOutlines,
    },
    set.templateVersion,
    drawnTiles,
  );
  return {
    ...TEMPLATE,
    setId: set.id,
    setName: set.name,
    state: {
      params: set.params,
      groupAssignments,
      linkMap: [],
      includeOutlines: set.includeOutlines,
      unit: "mm",
      exportOptions: { infoBlock: true, cropMarks: false, workspaceGuides: false },
      locked: [],
    },
    tiles: drawnTiles,
    codes,
    drawingKey,
  };
}

export const isLaneQuestion = ({ description }: FormField): boolean =>
  description.type === "TEXT" && description.lane !== undefined;
