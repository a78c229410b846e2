import { t } from "#pattern/strings/lookup.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { h } from "#ui/builder/dom.ts";
import { today } from "#ui/builder/export/file-names.ts";
import { downloadText } from "#ui/builder/hand-over.ts";
import { ico, ICONS } from "#ui/builder/icons.ts";
import { focusAndSelect } from "#ui/builder/inline-edit.ts";
import { createMenu } from "#ui/builder/panels/menu.ts";
import { menuItem } from "#ui/builder/setups/row-menu.ts";
import { MAX_NAME } from "#ui/builder/setups/setup-record.ts";
import type { SetupsContext, SwitcherHost } from "#ui/builder/setups/switcher-context.ts";
import { button } from "#ui/builder/widgets.ts";

const MAX_FILE_BYTES = 2_000_000;

/** Backing up the list, and saving the design's frames under a new name. */
export function createFooter(host: SwitcherHost) {
  const { inst, setups, actions } = host;
  const backup = h("button", { type: "button", class: "btn small" }, `${t("set.backup")} ▾`);
  const pickFile = () => inst.pickFile(".json,application/json", (file) => void importFile(host, file));
  const items = [menuItem("set.export", () => exportAll(host)), menuItem("set.import", pickFile)];
  const menu = createMenu(inst, backup, items, "setups-menu");
  const saveNew = button(t("set.saveNew"), startNaming, { class: "btn small primary" });
  saveNew.prepend(ico(ICONS.plus));
  const field = h("input", {
    type: "text",
    dir: "auto",
    autocomplete: "off",
    maxLength: MAX_NAME,
    "aria-label": t("set.nameLabel"),
    onkeydown(event) {
      event.stopPropagation();
      if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
      event.preventDefault();
      if (event.key === "Enter") void save();
      else endNaming();
    },
  });
  const saveButton = button(t("set.save"), save, { class: "btn small primary" });
  const form = h("div", { class: "row name-row", hidden: true }, field, saveButton, button(t("set.cancel"), endNaming));
  const line = h("small");

  function startNaming(): void {
    [form.hidden, saveNew.hidden] = [false, true];
    field.value = actions.suggestName();
    focusAndSelect(field);
  }

  function endNaming(): void {
    host.focusSearch();
    [form.hidden, saveNew.hidden] = [true, false];
  }

  async function save(): Promise<void> {
    endNaming();
    const saved = await actions.saveCurrentAs(field.value);
    if (saved && form.isConnected) host.reveal(saved);
  }

  function draw(): void {
    const { n, last, stale } = setups.backupInfo();
    const nudge = stale ? ` · ${t("set.backup.nudge")}` : "";
    line.textContent = n === 0 ? t("set.backup.none") : t("set.backup.line", { when: ageText(last) }) + nudge;
    line.classList.toggle("stale", stale);
  }

  function removeMenu(): void {
    menu.close();
    menu.menu.remove();
  }

  const element = h("footer", { class: "stack" }, form, h("div", { class: "row spread" }, backup, saveNew), line);
  return { element, draw, startNaming, removeMenu };
}

function ageText(lastBackup: number): string {
  if (!lastBackup) return t("set.backup.never");
  const days = Math.floor((currentTime() - lastBackup) / DAY_MS);
  return days < 1 ? t("set.backup.today") : t("set.backup.days", { n: days });
}

async function exportAll({ inst, setups }: SetupsContext): Promise<void> {
  const { n, text } = setups.exportSetupsJson();
  if (n === 0) inst.pToast(t("set.exportNone"));
  else if (await downloadText(inst, "setups", text, `tappe-setups-${today()}.json`)) {
    setups.recordBackup();
    inst.pToast(t("set.exported", { n }));
  }
}

async function importFile({ inst, setups }: SetupsContext, file: File): Promise<void> {
  const text = file.size > MAX_FILE_BYTES ? "" : await file.text().catch(() => "");
  const n = await setups.importSetupsJson(text);
  if (n < 0) inst.pToast(t("set.badfile"));
  else inst.pToast(n === 0 ? t("set.imported.none") : t("set.imported", { n }));
}
