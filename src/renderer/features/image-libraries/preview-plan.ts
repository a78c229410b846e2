import { type GarmentAnswers, type Question, typedCode } from "#pattern/design/answers.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { DesignLayer } from "#shared/collections/design-layer/design-layer.schema.ts";

export interface PreviewPart {
  readonly layerId: string;
  readonly library: string;
  readonly code: string;
  readonly label: string;
}

interface PreviewGap {
  readonly layerId: string;
  readonly reason: "misconfigured" | "unfilled" | "unmapped";
  readonly library?: string;
  readonly label: string;
}

export interface PreviewPlan {
  readonly parts: readonly PreviewPart[];
  readonly gaps: readonly PreviewGap[];
  readonly unmappedLibraries: readonly string[];
}

type Layer = Pick<DesignLayer, "id" | "kind" | "fieldId" | "imageLibrary" | "imageCode">;

interface PlanSources extends GarmentAnswers {
  /** Top to bottom. */
  readonly layers: readonly Layer[];
  readonly fields: readonly (Question & Pick<AttributeField, "label">)[];
  /** The libraries that have a folder on this till. */
  readonly mappedLibraries: ReadonlySet<string>;
  readonly fallbackLabel: string;
}

/** Returns the picture of each layer for a garment's answers, or why the layer has none. */
export function planPreview(sources: PlanSources): PreviewPlan {
  const outcomes = sources.layers.map((layer) => planLayer(layer, sources));
  // A part has a code and no reason, a gap has a reason and no code, so these two key checks split
  // the outcomes without a separate tag.
  const gaps = outcomes.filter((outcome) => "reason" in outcome);
  return {
    parts: outcomes.filter((outcome) => "code" in outcome),
    gaps,
    unmappedLibraries: [...new Set(gaps.flatMap(({ library }) => library ?? []))],
  };
}

export const libraryImageUrl = ({ library, code }: PreviewPart): string =>
  `app://library/${encodeURIComponent(library)}/${encodeURIComponent(code)}`;

function planLayer(layer: Layer, sources: PlanSources): PreviewPart | PreviewGap {
  const isStatic = layer.kind === "static";
  const field = sources.fields.find(({ id }) => id === layer.fieldId);
  const named = {
    layerId: layer.id,
    label: (isStatic ? layer.imageCode : field?.label)?.trim() || sources.fallbackLabel,
  };
  const library = (isStatic ? layer : field)?.imageLibrary?.trim();
  // This gap carries no library name, so it adds nothing to unmappedLibraries.
  if (!library) return { ...named, reason: "misconfigured" };
  const code = isStatic ? layer.imageCode?.trim() : field && typedCode(field, sources);
  // A static layer without a code is a fault in its setup, while a dynamic one merely waits for an
  // answer.
  if (!code) return { ...named, reason: isStatic ? "misconfigured" : "unfilled" };
  // The folder is checked last, so only a layer with a code can be unmapped: an unanswered field
  // of an unmapped library is reported as unfilled.
  return sources.mappedLibraries.has(library) ? { ...named, library, code } : { ...named, library, reason: "unmapped" };
}
