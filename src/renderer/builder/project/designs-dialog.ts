/*
 * Shows the dialog in which designs are saved, opened, renamed, duplicated and deleted. The name
 * field writes straight to the session, and the list below it is rebuilt from storage after each
 * change. Saving, renaming, duplicating and deleting all pass through one change function, which
 * runs the work, reports a failure and lists the designs again. Opening a record leaves the stored
 * designs alone and goes through the same cleaning as a design file.
 */
import { t } from "#pattern/strings/lookup.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { textOf } from "#shared/utils/unknown-values.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { focusAndSelect, inlineEdit } from "#ui/builder/inline-edit.ts";
import { logWarning } from "#ui/builder/log.ts";
import { cleanContent } from "#ui/builder/project/design-file.ts";
import { applyFile, currentName, defaultName, pickAndOpenFile, saveToFile } from "#ui/builder/project/file-actions.ts";
import {
  fmtDate,
  listDesigns,
  newDesignId,
  putDesign,
  type SavedDesign,
  saveHere,
} from "#ui/builder/project/saved-designs.ts";
import { button, buttonRow, note, setChildren, stack } from "#ui/builder/widgets.ts";

const MAX_NAME = 80;
/**
 * How long the delete button waits for its second press before it returns to its first state.
 */
const ARMED_MS = 3500;

/** Whoever presses again sooner has not read the question. */
const READING_MS = 1000;

/**
 * What the items of the list need from the dialog that holds them.
 */
interface Listing {
  readonly inst: Inst;
  readonly close: () => void;
  /** Runs a change of the stored designs, which resolves to whether it was stored, and lists them again. */
  readonly change: (work: () => Promise<boolean>) => void;
}

export function openDesignsDialog(inst: Inst): void {
  const { body, close } = inst.openDialog("projDlg", t("proj.designs"));
  const list = h("div", { class: "stack" });
  const field: HTMLInputElement = h("input", {
    type: "text",
    dir: "auto",
    autocomplete: "off",
    maxLength: MAX_NAME,
    value: currentName(inst),
    "aria-label": t("proj.name"),
    oninput: () => (inst.session.name = field.value),
    // An Enter that confirms text in an input method must not save. Going through the button also
    // means that Enter does nothing while a save is running, since a disabled button ignores
    // click().
    onkeydown: ({ key, isComposing }) => key === "Enter" && !isComposing && save.click(),
  });
  const typedName = () => field.value.trim() || defaultName(inst.store);
  const save = button(t("proj.save.here"), () => change(saveDesign), { class: "btn small primary" });
  const listing: Listing = { inst, close, change };

  async function saveDesign(): Promise<boolean> {
    const name = typedName();
    inst.session.name = name;
    // Focus moves to the field first, because a focused button would lose it on being disabled.
    field.focus();
    save.disabled = true;
    // The button is enabled again after a failure too. The error itself travels on to the catch in
    // change.
    const stored = await saveHere(inst, name).finally(() => (save.disabled = false));
    if (stored) inst.pToast(t("proj.saved.here", { name }));
    return stored;
  }

  // Work that resolves to false is reported, and the list is still rebuilt. Work that throws is
  // logged and reported by the catch below, and the old list stays.
  function change(work: () => Promise<boolean>): void {
    const run = async () => {
      if (!(await work())) inst.pToast(t("proj.list.blocked"));
      const items = (await listDesigns(inst)).map((record) => designItem(listing, record));
      // Rebuilding removes the old items, so focus inside them is moved to the name field before
      // it gets lost.
      if (list.contains(inst.active())) field.focus();
      setChildren(list, h("h4", null, t("proj.list")), ...items, items.length === 0 && note(t("proj.list.empty")));
    };
    run().catch((error: unknown) => {
      logWarning("designs", error);
      inst.pToast(t("proj.list.blocked"));
    });
  }

  const { newDesign } = inst.hooks;
  const pickNew = () => {
    close();
    newDesign?.();
  };
  body.append(
    stack(
      h("div", { class: "row name-row" }, field, save),
      newDesign && h("div", { class: "row" }, button(t("set.newDesign.pick"), pickNew)),
      h(
        "div",
        { class: "row" },
        button(t("proj.save.file"), () => saveToFile(inst, typedName())),
        button(t("proj.open.file"), () => pickAndOpenFile(inst, close)),
      ),
    ),
    list,
  );
  focusAndSelect(field);
  // Work that changes nothing, used to fill the list for the first time.
  change(async () => true);
}

function designItem(listing: Listing, record: SavedDesign): HTMLElement {
  const { inst, change } = listing;
  const name = h("b", { dir: "auto" }, record.name);
  // Only a data URL is used, because any other address would be fetched.
  const thumb = textOf(record.thumb)?.startsWith("data:image/png") && h("img", { src: record.thumb, alt: "" });
  const rename = () => {
    const props = { value: record.name, maxLength: MAX_NAME, "aria-label": t("proj.name") };
    // An empty or unchanged name counts as done without a write. The list is rebuilt in either
    // case, which replaces the edit field with the name.
    const field = inlineEdit(props, (text) =>
      change(async () => !text || text === record.name || putDesign(inst, { ...record, name: text })),
    );
    name.replaceWith(field);
    focusAndSelect(field);
  };
  // The copy keeps the state, tiles and picture of the record. It needs a new id, because under
  // the old one it would not be a separate design.
  const duplicate = () =>
    putDesign(inst, {
      ...record,
      id: newDesignId(),
      name: `${record.name} (${t("proj.copy.suffix")})`,
      savedAt: currentTime(),
    });
  return h(
    "div",
    { class: "saved-design" },
    h("div", { class: "saved-picture" }, thumb),
    stack(
      name,
      h("small", null, fmtDate(record.savedAt)),
      buttonRow(
        button(t("proj.open"), () => openRecord(listing, record)),
        button(t("proj.rename"), rename),
        button(t("proj.duplicate"), () => change(duplicate)),
        deleteButton(listing, record),
      ),
    ),
  );
}

function openRecord({ inst, close }: Listing, record: SavedDesign): void {
  // Cleaning throws for a state of another template, and the dialog then stays open with a
  // message.
  try {
    applyFile(inst, cleanContent(record), close);
  } catch (error) {
    logWarning("open design", error);
    inst.pToast(t("proj.badfile"));
  }
}

/** The first press only asks for confirmation. */
function deleteButton({ inst, change }: Listing, { id }: SavedDesign): HTMLElement {
  let askedAt = 0;
  // The danger class is itself the record of whether the button is armed, and the click handler
  // reads it back.
  const setArmed = (armed: boolean) => {
    element.classList.toggle("danger", armed);
    element.textContent = t(armed ? "proj.delete.sure" : "proj.delete");
  };
  const remove = async () => {
    await inst.docs?.delete("designs", id);
    return true;
  };
  const element = button(t("proj.delete"), ({ timeStamp }) => {
    if (element.classList.contains("danger")) {
      // A second press after 400 ms is ignored and leaves the button armed, one after 2000 ms
      // deletes, and one after 3500 ms finds it disarmed and asks again.
      if (timeStamp - askedAt > READING_MS) change(remove);
      return;
    }
    askedAt = timeStamp;
    setArmed(true);
    inst.setTimeout(() => setArmed(false), ARMED_MS);
  });
  return element;
}
