import { h, type Props } from "#ui/builder/dom.ts";

/** A field that ends once: with its trimmed text on Enter or when it is left, with `undefined` on Escape. */
export function inlineEdit(props: Props, onEnd: (text: string | undefined) => void): HTMLInputElement {
  let ended = false;
  const end = (keep: boolean) => {
    if (ended) return;
    ended = true;
    onEnd(keep ? field.value.trim() : undefined);
  };
  const field: HTMLInputElement = h("input", {
    type: "text",
    dir: "auto",
    autocomplete: "off",
    ...props,
    onblur: () => end(true),
    onkeydown(event) {
      event.stopPropagation();
      if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
      event.preventDefault();
      end(event.key === "Enter");
    },
  });
  return field;
}

export function focusAndSelect(field: HTMLInputElement): void {
  field.focus();
  field.select();
}
