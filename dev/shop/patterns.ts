/*
 * Builds the embroidery library of the sample shop and works out garment designs from it. Tiles
 * are added first, because the sets point to them by id; each set then binds its tile groups
 * either to a question of the order form or to a fixed tile. The collected library is kept in the
 * shape that resolveGarmentDesign needs, so designFor can pass it on with only a garment's answers
 * added.
 */
import type { Actor, Draft, ShopBuilder } from "#dev/shop/builder.ts";
import { STRIP_LIBRARY } from "#dev/shop/description.ts";
import type { FormField, OrderForm } from "#dev/shop/order-form.ts";
import { MOTIFS, STITCHED_MOTIFS, STITCHED_STRIPS, STRIPS, type TileDrawing } from "#dev/shop/tile-drawings.ts";
import { resolveGarmentDesign } from "#pattern/design/capture.ts";
import { newSetParams, type ParamMap } from "#pattern/template/params.ts";
import { STYLES } from "#pattern/template/styles.ts";
import { balochiSet, TEMPLATE_VERSION } from "#pattern/template/templates.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import { TAPPE_SET_CHOICE_GROUP, type TappeTileKind } from "#shared/constants/patterns.ts";

interface SampleSet {
  readonly style: string;
  readonly params?: ParamMap;
  /** The tile code of each group that the order form does not fill. */
  readonly fixed: Readonly<Record<string, string>>;
}

/** In the order of the form's choices. The first is the default. */
const SETS: readonly SampleSet[] = [
  { style: "classic", fixed: { centre: "105", "yoke-fill": "204", "pocket-fill": "201", buti: "202" } },
  {
    style: "flanked",
    params: { hemCapArt: 1, pocketShape: 2, backNeckShape: 1 },
    fixed: { centre: "102", "yoke-fill": "201", "pocket-fill": "204", flank: "201", buti: "202", cap: "203K" },
  },
  {
    style: "kit-triangle",
    params: { yokeField: 2, butiOnSleeves: 1 },
    fixed: { "band-4": "101", centre: "108", "yoke-fill": "202", "pocket-fill": "201", buti: "204" },
  },
];

/**
 * The type follows the return value of collectPatterns, so a field added there reaches designFor
 * through its spread.
 */
export type PatternLibrary = ReturnType<typeof collectPatterns>;

/** The embroidery patterns of the line `tappe`, bound to the questions of its form. */
export function collectPatterns(shop: ShopBuilder, author: Actor, form: OrderForm) {
  const questions = form.flatMap(({ fields }) => fields);
  // A question is recognised by its type and by having a meaning, not by its label. The first
  // match wins, so the form should have one such choice and one such number.
  const setChoice = questions.find(({ description }) => description.type === "SELECT" && description.meaning);
  const sizeQuestion = questions.find(({ description }) => description.type === "NUMBER" && description.meaning);
  if (!setChoice) throw new Error("The form has no question that chooses the pattern set.");

  // Strips are kept apart from the motifs because their codes alone serve as answers to lane
  // questions.
  const strips = STRIPS.map((drawing) => addTile(shop, author, "strip", drawing));
  const tiles = [...strips, ...MOTIFS.map((drawing) => addTile(shop, author, "motif", drawing))];
  const asked = (groupId: string, { field }: FormField): GroupBinding => ({
    groupId,
    source: "field",
    fieldId: field.id,
  });
  // One lane question fills two groups. For lane 2, both ring-2 and band-2 take their tile from
  // the same field, so they get the same answer.
  const laneBindings = questions.flatMap((question) => {
    const lane = laneOf(question);
    return lane === undefined ? [] : [asked(`ring-${lane}`, question), asked(`band-${lane}`, question)];
  });

  // Choices and samples are matched by position, so the order of the form's options decides which
  // style each gets. A fourth choice would stop the build, as there are three samples.
  const sets = setChoice.options.map(({ option }, index) => {
    const sample = SETS[index];
    const style = STYLES.find(({ id }) => id === sample?.style);
    if (!sample || !style) throw new Error(`There is no sample set for the choice ${option.label}.`);
    // For the params the later source wins: general defaults, then the style, then the sample. The
    // choice question is bound on the first set only, which is also the default.
    return shop.add("tappe_sets", shop.since, author, {
      templateId: balochiSet.id,
      templateVersion: TEMPLATE_VERSION,
      name: option.label,
      businessLine: "tappe",
      params: Object.entries({ ...newSetParams(), ...style.params, ...sample.params }).map(([key, value]) => ({
        key,
        value,
      })),
      groupBindings: [
        ...laneBindings,
        ...Object.entries(sample.fixed).map(([groupId, code]) => fixedTo(groupId, code)),
        ...(index === 0 ? [asked(TAPPE_SET_CHOICE_GROUP, setChoice)] : []),
      ],
      paramBindings: sizeQuestion ? [{ paramKey: "wajab", fieldId: sizeQuestion.field.id }] : [],
      linkMap: [],
      locked: [],
      unit: "mm",
      includeOutlines: false,
      exportOptions: { infoBlock: true, cropMarks: false, workspaceGuides: false },
      isDefault: index === 0,
      active: true,
    });
  });
  // Fields and options are flattened across all questions of the form, because a garment's answers
  // may refer to any of them.
  return {
    sets,
    tiles,
    fields: questions.map(({ field }) => field),
    options: questions.flatMap(({ options }) => options.map(({ option }) => option)),
    stripCodes: strips.map(({ code }) => code),
  };

  // This reads the tiles collected above, so it must not be called before they are added. A code
  // without a tile stops the build instead of leaving a set with an empty group.
  function fixedTo(groupId: string, code: string): GroupBinding {
    const tile = tiles.find((candidate) => candidate.code === code);
    if (!tile) throw new Error(`There is no sample tile ${code}.`);
    return { groupId, source: "fixed", tileId: tile.id };
  }
}

/**
 * These are only in the library. No sample order uses them, because each design copies its tiles and these are large.
 */
export function addStitchedTiles(shop: ShopBuilder, author: Actor): void {
  for (const drawing of STITCHED_STRIPS) addTile(shop, author, "strip", drawing);
  for (const drawing of STITCHED_MOTIFS) addTile(shop, author, "motif", drawing);
}

function addTile(
  shop: ShopBuilder,
  author: Actor,
  kind: TappeTileKind,
  { names, ...drawing }: TileDrawing,
): Draft<"tappe_tiles"> {
  // The drawing carries a name per language; only the one in the shop's language is stored, and
  // the rest of the drawing is copied as it is.
  const name = names[shop.description.language];
  return shop.add("tappe_tiles", shop.since, author, { ...drawing, ...libraryOf(kind), kind, name, active: true });
}

/** Motifs are never looked up by code, so they are in the unnamed library. */
export const libraryOf = (kind: TappeTileKind) => (kind === "strip" ? { library: STRIP_LIBRARY } : {});

/** Returns the design that a till would store with this garment. */
export const designFor = (library: PatternLibrary, garment: Draft<"order_details">): GarmentDesignFields | null =>
  resolveGarmentDesign({
    ...library,
    // The sample shops ask for sizes with number questions only.
    country: undefined,
    entries: appliedAttributesToEntries(garment.appliedAttributes),
  });

/**
 * The comparison is with undefined, so a lane numbered 0 would still count as a lane.
 */
export const isLaneQuestion = (question: FormField): boolean => laneOf(question) !== undefined;

const laneOf = ({ description }: FormField) => (description.type === "TEXT" ? description.lane : undefined);
