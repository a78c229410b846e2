import { build } from "#pattern/template/build.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { type ParamDef, type ParamMap, PARAMS } from "#pattern/template/params.ts";

export interface TemplateDef {
  readonly id: string;
  readonly name: string;
  readonly params: readonly ParamDef[];
  readonly build: (params: ParamMap) => BuiltGeometry;
}

interface RegisteredTemplate {
  readonly version: number;
  readonly def: TemplateDef;
}

export const balochiSet: TemplateDef = { id: "balochi-set", name: "Balochi women’s full set", params: PARAMS, build };

/** Raising this makes every stored set and design of the old version unavailable. */
export const TEMPLATE_VERSION = 1;

export const templates: ReadonlyMap<string, RegisteredTemplate> = new Map([
  [balochiSet.id, { version: TEMPLATE_VERSION, def: balochiSet }],
]);
