/*
 * Builds the entries of one setup's menu in the switcher. The record is read when the menu is
 * made, so labels and disabled entries show the setup as it was then. The entries act through the
 * setups list and the actions, and tell the user the outcome where it can vary.
 */
import { t } from "#pattern/strings/lookup.ts";
import { downloadText } from "#ui/builder/hand-over.ts";
import type { Setup } from "#ui/builder/setups/setup-record.ts";
import type { SwitcherHost } from "#ui/builder/setups/switcher-context.ts";
import { button } from "#ui/builder/widgets.ts";

/**
 * `key` is a text key and not the label itself. `danger` adds a class and changes nothing else.
 */
export const menuItem = (key: string, run: () => unknown, { disabled = false, danger = false } = {}) =>
  button(t(key), run, { class: danger && "danger", disabled });

export function rowMenuItems(host: SwitcherHost, rec: Setup, edit: (kind: "name" | "tag") => void) {
  const { inst, setups, actions } = host;
  const { id, name, tag, locked = false } = rec;
  const isDefault = setups.isDefault(id);

  function startFrom(): void {
    // The switcher is closed first, as the new design may have to wait for the old one to be
    // stashed.
    host.close(false);
    void actions.newDesignFrom(rec);
  }

  async function duplicate(): Promise<void> {
    const copy = await setups.duplicateSetup(id, t("set.copy.suffix"));
    inst.pToast(copy ? t("set.toast.copied", { name: copy.name }) : t("set.toast.full"));
  }

  async function share(): Promise<void> {
    // Runs of characters outside ASCII letters, digits, underscore and hyphen become one hyphen,
    // so "Blue set 2" gives `tappe-setup-Blue-set-2.json`. The name part is cut at 30 characters.
    const fileName = `tappe-setup-${name.replace(/[^\w-]+/g, "-").slice(0, 30) || "setup"}.json`;
    const { text } = setups.exportSetupsJson([id]);
    // The notice waits for the hand-over to succeed. Sharing one setup does not count as a backup.
    if (await downloadText(inst, "setups", text, fileName)) inst.pToast(t("set.exportedOne", { name }));
  }

  async function remove(): Promise<void> {
    const removed = await setups.deleteSetup(id);
    // "locked" has to be tested before the truthiness check, since it is a truthy string without
    // `rec` or `index`. A null result, for a setup already gone, shows nothing.
    if (removed === "locked") inst.pToast(t("set.toast.locked", { name }));
    else if (removed) {
      // The index brings the setup back to its old place in the stored order.
      const run = () => void setups.restoreSetup(removed.rec, removed.index);
      inst.pToast(t("set.toast.deleted", { name }), { action: { label: t("set.undo"), run } });
    }
  }

  // A lock disables updating, renaming and deleting. Tagging, copying and the lock switch itself
  // stay available.
  return [
    menuItem("set.updateWith", () => actions.updateWithUndo(rec), { disabled: locked }),
    menuItem("set.rename", () => edit("name"), { disabled: locked }),
    menuItem(tag ? "set.tagChange" : "set.tagAdd", () => edit("tag")),
    menuItem(`set.default.${isDefault ? "off" : "on"}`, () => setups.setPrefs({ defaultId: isDefault ? null : id })),
    menuItem(locked ? "set.unlock" : "set.lock", () => setups.patchSetup(id, { locked: !locked })),
    menuItem("set.newFrom", startFrom),
    menuItem("set.duplicate", duplicate),
    menuItem("set.shareOne", share),
    menuItem("set.delete", remove, { disabled: locked, danger: true }),
  ];
}
