import { getLang, hasPersian, t } from "#pattern/strings/lookup.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import type { ChoiceOption } from "#pattern/template/choices.ts";
import type { ParamDef } from "#pattern/template/params.ts";

/* The template writes English. Its texts are translated by their wording, under the key "e." and the text. */

export const trE = (text: string): string => (getLang() !== "en" && hasPersian(`e.${text}`) ? t(`e.${text}`) : text);

/** Translates a label, also one that ends in a lane, a sleeve, a side or a number. */
export function trLabel(label: string): string {
  if (getLang() === "en") return label;
  const [, piece, counted, count = ""] = /^(.+), (lane|sleeve) (\d+)$/.exec(label) ?? [];
  if (piece) return t(`lbl.${counted}`, { what: trLabel(piece), n: count });

  const [, pair, side = ""] = /^(.+), (left|right)$/.exec(label) ?? /^(.+) \((left|right)\)$/.exec(label) ?? [];
  if (pair) return t("lbl.side", { what: trLabel(pair), side: trE(side) });

  const [, numbered, number = ""] = /^(.+) (\d+)$/.exec(label) ?? [];
  return numbered && !hasPersian(`e.${label}`) ? t("lbl.num", { what: trLabel(numbered), n: number }) : trE(label);
}

export function localizeBuilt(built: BuiltGeometry): BuiltGeometry {
  if (getLang() === "en") return built;
  return {
    ...built,
    parts: relabel(built.parts, trLabel),
    lanes: relabel(built.lanes, trLabel),
    stamps: relabel(built.stamps, trLabel),
    fills: relabel(built.fills, trLabel),
    frames: relabel(built.frames, trLabel).map((frame) => ({
      ...frame,
      handles: relabel(frame.handles, trE),
      dimensions: relabel(frame.dimensions, trE),
    })),
  };
}

/** Splits a label of the form "Group: name (hint)" for display. Group and hint are empty where it has none. */
export function paramText({ label }: Pick<ParamDef, "label">): { group: string; name: string; hint: string } {
  const colon = label.indexOf(":");
  const group = colon > 0 ? label.slice(0, colon).trim() : "";
  const rest = (colon > 0 ? label.slice(colon + 1) : label).trim();
  const [, name = rest, hint = ""] = /^([^(]+?)\s*\((.*)\)$/.exec(rest) ?? [];
  if (getLang() !== "en") return { group: trE(group), name: trE(name), hint: trE(hint) };
  return { group: group.replace(/\s*\([^)]*\)/g, ""), name: name.charAt(0).toUpperCase() + name.slice(1), hint };
}

export const optLabel = ({ label }: ChoiceOption): string => trE(label);

export const optHint = ({ hint }: ChoiceOption): string | undefined => (hint ? trE(hint) : undefined);

/** A stored tile is known by its code. */
export function tileName({ name, code }: { readonly name: string; readonly code?: string }): string {
  const named = translatedName(name);
  return code && code !== name ? `${code} · ${named}` : named;
}

function translatedName(name: string): string {
  if (getLang() === "en") return name;
  const [, number] = /^Border (\d+)$/.exec(name) ?? [];
  if (number) return t("tile.border", { n: number });
  // "tile.border" is the pattern above, not the name of a tile called "border".
  return name !== "border" && hasPersian(`tile.${name}`) ? t(`tile.${name}`) : name;
}

const relabel = <Labelled extends { readonly label: string }>(
  list: readonly Labelled[],
  translate: (label: string) => string,
) => list.map((entry) => ({ ...entry, label: translate(entry.label) }));
