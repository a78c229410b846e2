/*
 * Builds a live environment for a test, with a wrapper in the document and a store that follows
 * the same read-only setting.
 */
import { onTestFinished } from "vitest";
import { setLang } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import { DEFAULT_CHROME } from "#ui/builder/env/chrome.ts";
import { Inst, type InstInit } from "#ui/builder/env/inst.ts";
import { Store } from "#ui/builder/store/store.ts";

/** An environment in English around an empty wrapper, disposed when the test ends. */
export function anInstance(init: Partial<InstInit> = {}): Inst {
  setLang("en");
  const wrapper = document.body.appendChild(h("div", { class: "tp", tabIndex: -1 }));
  // `init` is spread last, so a test's own values win over the defaults, and the store reads
  // `readOnly` from the merged result.
  const settings = { readOnly: false, chrome: DEFAULT_CHROME, keyboard: "scoped", hostState: false, ...init } as const;
  const inst = new Inst(wrapper, settings, new Store({ readOnly: settings.readOnly }));
  inst.store.notify = inst.toast;
  onTestFinished(() => {
    inst.dispose();
    wrapper.remove();
  });
  return inst;
}
