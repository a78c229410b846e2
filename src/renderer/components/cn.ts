import { type ClassValue, clsx } from "clsx";
import type { ComponentProps, ElementType } from "react";
import { extendTailwindMerge } from "tailwind-merge";

/** Joins classes; of two that set the same property the later one stays, so that a caller's class always wins. */
export const cn = (...classes: ClassValue[]): string => mergeClasses(clsx(classes));

/** What a widget built on `Part` takes. The kit also accepts functions as classes; ours take text, which `cn` can merge. */
export type PartProps<Part extends ElementType> = Omit<ComponentProps<Part>, "className"> & {
  readonly className?: string | undefined;
};

/** The names that `styles/tokens.css` adds to the utility classes: the merger cannot know what they set. */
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
