import { GROUP_COLORS, isSolo, membersByGroup } from "#pattern/design/link-groups.ts";
import { classOf, itemsOf, sharedVariant, type SheetItem } from "#pattern/design/sheet-items.ts";
import { buildStored } from "#pattern/design/stored-template.ts";
import { cyclic } from "#pattern/geometry/point.ts";
import { type Lang, withLang } from "#pattern/strings/lookup.ts";
import { optLabel, paramText, trE, trLabel } from "#pattern/strings/template-texts.ts";
import { FRAME_LABELS } from "#pattern/template/labels.ts";
import type { ParamDef } from "#pattern/template/params.ts";
import { templates } from "#pattern/template/templates.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";

/* What the screens show beside the builder, in a language of their choosing. */

const NUMBERED_KINDS = ["ring", "band", "mix"] as const;
const NAMED_KINDS = ["centre", "yoke-fill", "pocket-fill", "flank", "buti", "cap", "kudok"] as const;

type GroupKind =
  | { readonly kind: (typeof NUMBERED_KINDS)[number]; readonly n: number }
  | { readonly kind: (typeof NAMED_KINDS)[number] | "solo" | "other" };

export type LinkGroupInfo = GroupKind & {
  readonly id: string;
  readonly class: "strip" | "motif";
  /** The suffix that is tried first after a typed code. */
  readonly variant: string | undefined;
  /** `null` for a group of one item. */
  readonly color: string | null;
  /** The labels of the frames that its items lie in. */
  readonly frames: readonly string[];
  readonly itemIds: readonly string[];
  readonly itemLabels: readonly string[];
};

export interface ParamInfo extends Pick<ParamDef, "key" | "kind" | "min" | "max" | "default"> {
  readonly name: string;
  /** The name of its piece; empty when it has none. */
  readonly frame: string;
  readonly options?: readonly { readonly value: number; readonly label: string }[];
}

export function describeLinkGroups(state: SetState, lang: Lang): LinkGroupInfo[] {
  const template = templates.get(state.templateId);
  if (!template) return [];
  const groups = membersByGroup(itemsOf(buildStored(template.def, state.params)), state);
  let colorsGiven = 0;
  return withLang(lang, () =>
    [...groups].map(([id, members]) => ({
      id,
      ...kindOf(id),
      class: classOf(cyclic(members, 0).kind),
      variant: sharedVariant(members),
      color: members.length > 1 ? cyclic(GROUP_COLORS, colorsGiven++) : null,
      frames: frameLabelsOf(members),
      itemIds: members.map((item) => item.id),
      itemLabels: members.map((item) => trLabel(item.label)),
    })),
  );
}

export const describeParams = (templateId: string, lang: Lang): ParamInfo[] =>
  withLang(lang, () => templates.get(templateId)?.def.params.map(describeParam) ?? []);

function describeParam(param: ParamDef): ParamInfo {
  const { key, kind, min, max, label, options } = param;
  const { group, name } = paramText(param);
  const isTranslatedWhole = !label.includes(":") && trE(label) !== label;
  return {
    key,
    kind,
    min,
    max,
    default: param.default,
    frame: group,
    name: isTranslatedWhole ? trE(label) : name,
    ...(options && { options: options.map((option) => ({ value: option.value, label: optLabel(option) })) }),
  };
}

function kindOf(groupId: string): GroupKind {
  if (isSolo(groupId)) return { kind: "solo" };
  const [original = ""] = groupId.split("@");
  const [, word, number] = /^(\w+)-(\d+)$/.exec(original) ?? [];
  const numbered = NUMBERED_KINDS.find((kind) => kind === word);
  return numbered
    ? { kind: numbered, n: Number(number) }
    : { kind: NAMED_KINDS.find((kind) => kind === original) ?? "other" };
}

function frameLabelsOf(members: readonly SheetItem[]): string[] {
  const labels: Readonly<Partial<Record<string, string>>> = FRAME_LABELS;
  const frameKeys = new Set(members.map(({ partId }) => partId.replace(/-.*/, "")));
  return [...frameKeys].flatMap((frameKey) => labels[frameKey] ?? []).map(trE);
}
