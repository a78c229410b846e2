import { t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";

export interface OpenDialog {
  readonly dialog: HTMLDialogElement;
  readonly body: HTMLElement;
  readonly close: () => void;
  /** Aborted when the dialog is closed, replaced, or disposed with the builder. */
  readonly closed: AbortSignal;
}

interface DialogSpec {
  readonly id: string;
  readonly name: string;
  readonly title: string;
  readonly className: string;
}

/** Opens a modal dialog under `wrapper`. It lives until `controller` is aborted, and closing it aborts `controller`. */
export function showDialog(wrapper: HTMLElement, controller: AbortController, spec: DialogSpec): OpenDialog {
  const close = () => controller.abort();
  const headingId = `${spec.id}T`;
  const body = h("div", { class: "dlg-body" });
  const dialog = h(
    "dialog",
    { id: spec.id, class: `proj-dlg ${spec.className}`.trim(), "data-dlg": spec.name, "aria-labelledby": headingId },
    h(
      "div",
      { class: "dlg-head" },
      h("h3", { id: headingId }, spec.title),
      h("button", { type: "button", class: "icon-btn dlg-close", "aria-label": t("proj.close"), onclick: close }, "×"),
    ),
    body,
  );
  const opened = { dialog, body, close, closed: controller.signal };
  if (controller.signal.aborted) return opened;

  closeOnDismissal(dialog, close, controller.signal);
  const remove = () => {
    if (dialog.open) dialog.close();
    dialog.remove();
    // What had the focus before may have been rebuilt meanwhile.
    if (!wrapper.matches(":focus-within")) wrapper.focus({ preventScroll: true });
  };
  controller.signal.addEventListener("abort", remove, { once: true });
  wrapper.append(dialog);
  dialog.showModal();
  return opened;
}

function closeOnDismissal(dialog: HTMLDialogElement, close: () => void, signal: AbortSignal): void {
  // Selecting text in a field and letting go over the backdrop is also a click on the dialog element.
  let pressedInside = false;
  const cancel = (event: Event) => {
    event.preventDefault();
    close();
  };
  dialog.addEventListener("pointerdown", ({ target }) => (pressedInside = target !== dialog), { signal });
  dialog.addEventListener("click", ({ target }) => target === dialog && !pressedInside && close(), { signal });
  dialog.addEventListener("cancel", cancel, { signal });
  dialog.addEventListener("close", close, { signal });
}
