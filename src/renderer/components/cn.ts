import { type ClassValue, clsx } from "clsx";
import type { ComponentProps, ElementType } from "react";
import { extendTailwindMerge } from "tailwind-merge";

/** Joins class names. If two set the same property the later one wins, so a caller can override. */
export const cn = (...classes: ClassValue[]): string => mergeClasses(clsx(classes));

/** The props of a Base UI part, with `className` limited to a string so that `cn` can merge it. */
export type PartProps<Part extends ElementType> = Omit<ComponentProps<Part>, "className"> & {
  readonly className?: string | undefined;
};

/** Teaches tailwind-merge the utility names that `styles/tokens.css` adds. */
const mergeClasses = extendTailwindMerge<"box-state">({
  extend: {
    classGroups: { "box-state": ["box-focus", "box-invalid", "box-plain"] },
    theme: {
      text: ["2xs"],
      "font-weight": ["text", "label", "title", "figure"],
      radius: ["chip", "control", "card", "dialog"],
      shadow: ["raised", "float", "dialog"],
      spacing: [
        "tight",
        "near",
        "field",
        "group",
        "screen",
        "control",
        "button",
        "button-lg",
        "segmented",
        "row",
        "row-dense",
        "target",
        "reach",
        "header",
      ],
    },
  },
});
