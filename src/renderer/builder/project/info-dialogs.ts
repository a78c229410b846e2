/*
 * Opens the feedback and the About dialog. Feedback is not sent anywhere from here: the text is
 * packed as a note into a design file, on request with the current design, and handed over as a
 * download. The outcome appears in a live region below the buttons. The About dialog shows the
 * version, some fixed texts and a link to the licences.
 */
import { t } from "#pattern/strings/lookup.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { today } from "#ui/builder/export/file-names.ts";
import { downloadText } from "#ui/builder/hand-over.ts";
import { APP_VERSION, BUILD_DATE, OFFLINE } from "#ui/builder/project/build-info.ts";
import { buildFile, FILE_EXT, hasWork } from "#ui/builder/project/design-file.ts";
import { currentName } from "#ui/builder/project/file-actions.ts";
import licences from "#ui/builder/project/licences.txt?url&no-inline";
import { button, buttonRow, note, setChildren, stack } from "#ui/builder/widgets.ts";

export function openFeedbackDialog(inst: Inst): void {
  const { body, close } = inst.openDialog("projFbDlg", t("proj.fb.title"), "narrow");
  const field = h("textarea", {
    rows: 5,
    dir: "auto",
    maxLength: 10_000,
    placeholder: t("proj.fb.ph"),
    "aria-label": t("proj.fb.title"),
  });
  // Ticked at first if the design uses any tile. The box and the design are read again on sending,
  // so later changes count.
  const attach = h("input", { type: "checkbox", checked: hasWork(inst.store.state) });
  const result = h("div", { class: "stack", "aria-live": "polite" });
  const download = button(t("proj.fb.download"), send, { class: "btn primary" });

  async function send(): Promise<void> {
    const text = field.value.trim();
    // The field takes the focus before the button is disabled. It is also where the user has to go
    // on if the text is empty.
    field.focus();
    if (!text) {
      setChildren(result, note(t("proj.fb.empty")));
      return;
    }
    // The const assertion keeps the kind as the literal that buildFile expects, where a plain
    // object would widen it to string.
    const options = { kind: "feedback", name: currentName(inst), note: text, withDesign: attach.checked } as const;
    // The last four base-36 digits of the time in milliseconds tell files of one day apart. They
    // repeat after 36^4 ms, about 28 minutes.
    const name = `tappe-feedback-${today()}-${currentTime().toString(36).slice(-4)}${FILE_EXT}`;
    download.disabled = true;
    // A successful download leaves the button disabled, so the same feedback is not saved twice. A
    // refused one enables it again and shows no thanks.
    download.disabled = await downloadText(inst, "feedback", JSON.stringify(buildFile(inst.store, options)), name);
    if (!download.disabled) return;
    const thanks = h("b", null, t("proj.fb.done.title"));
    setChildren(result, thanks, t("proj.fb.done"), h("small", null, t("proj.fb.file", { name })));
  }

  body.append(
    note(t("proj.fb.hint")),
    field,
    h("label", { class: "row" }, attach, stack(t("proj.fb.attach"), h("small", null, t("proj.fb.attach.sub")))),
    buttonRow(download, button(t("proj.close"), close, { class: "btn" })),
    result,
  );
  field.focus();
}

export function openAboutDialog(inst: Inst): void {
  const { body, close } = inst.openDialog("projAboutDlg", t("proj.about.title"), "narrow");
  const link = { class: "link-btn", href: licences, target: "_blank", rel: "noopener noreferrer" };
  // The first ten characters of the build date are the day without the time.
  setChildren(
    body,
    h("b", null, t("proj.about.version", { v: APP_VERSION, date: BUILD_DATE.slice(0, 10) })),
    h("p", null, t("proj.about.test")),
    h("p", null, t("proj.about.private")),
    OFFLINE && note(t("proj.about.offline")),
    h("a", link, t("proj.about.licences")),
    buttonRow(button(t("proj.close"), close, { class: "btn primary" })),
  );
}
