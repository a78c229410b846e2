import type { BuiltGeometry, Fill, Lane, Stamp, TiledItem } from "#pattern/template/built-geometry.ts";

/** Something on the sheet that shows a tile and can be linked with others. */
export type SheetItem = TiledItem &
  (
    | { readonly kind: "lane"; readonly codeField: string; readonly lane: Lane }
    | { readonly kind: "stamp"; readonly stamp: Stamp }
    | { readonly kind: "fill"; readonly fill: Fill }
  );

export const itemsOf = ({ lanes, stamps, fills }: Pick<BuiltGeometry, "lanes" | "stamps" | "fills">): SheetItem[] => [
  ...lanes.map((lane) => ({ ...namesOf(lane), kind: "lane" as const, codeField: lane.codeField, lane })),
  ...stamps.map((stamp) => ({ ...namesOf(stamp), kind: "stamp" as const, stamp })),
  ...fills.map((fill) => ({ ...namesOf(fill), kind: "fill" as const, fill })),
];

/** The kind of tile that an item shows. */
export const classOf = (kind: SheetItem["kind"]): "strip" | "motif" => (kind === "lane" ? "strip" : "motif");

/** Returns the code suffix that all items of a group carry, if they agree on one. */
export function sharedVariant(members: readonly SheetItem[]): string | undefined {
  const [first, ...others] = members.map((item) => (item.kind === "stamp" ? item.stamp.variant : undefined));
  return first && others.every((variant) => variant === first) ? first : undefined;
}

const namesOf = ({ id, label, partId, linkGroup }: TiledItem): TiledItem => ({ id, label, partId, linkGroup });
