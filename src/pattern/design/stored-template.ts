import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { overhangOf } from "#pattern/template/overhang.ts";
import { clampParam, type ParamMap } from "#pattern/template/params.ts";
import { type TemplateDef, templates } from "#pattern/template/templates.ts";

export interface Unavailable {
  readonly status: "unavailable";
  readonly reason: "unknown-template" | "template-version";
}

/** Returns the template that a set or design was made for, or why this build cannot draw it. */
export function templateFor(stored: {
  readonly templateId: string;
  readonly templateVersion: number;
}): { readonly status: "ready"; readonly def: TemplateDef } | Unavailable {
  const template = templates.get(stored.templateId);
  if (!template) return { status: "unavailable", reason: "unknown-template" };
  if (template.version !== stored.templateVersion) return { status: "unavailable", reason: "template-version" };
  return { status: "ready", def: template.def };
}

/** A document may hold any number, and a tooth width of 0 or a million lanes would hang the till. */
export function buildStored(def: TemplateDef, params: ParamMap): BuiltGeometry {
  const safe = { ...params };
  for (const param of def.params) {
    const value = params[param.key];
    if (value !== undefined && param.kind !== "choice") safe[param.key] = clampParam(param, value);
  }
  return def.build(safe);
}

/** Builds the sheet of one garment. A fixed sheet grows where the garment's pieces need more room, so none is cut off. */
export function buildGarment(def: TemplateDef, params: ParamMap): BuiltGeometry {
  const built = buildStored(def, params);
  const { sheet, content } = built;
  if (!overhangOf(content, sheet)) return built;
  const grown = { width: Math.max(sheet.width, content.width), height: Math.max(sheet.height, content.height) };
  return { ...built, sheet: grown };
}
