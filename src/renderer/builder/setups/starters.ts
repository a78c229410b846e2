import { getLang, t } from "#pattern/strings/lookup.ts";
import { type StarterStyle, STYLES } from "#pattern/template/styles.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { differsFromFactory } from "#ui/builder/setups/compare.ts";
import { activeStyle, starterParams, styleLabel, styleTip } from "#ui/builder/starter-styles.ts";
import type { Thumbs } from "#ui/builder/thumbs/thumbs.ts";
import { stack } from "#ui/builder/widgets.ts";

/* What the start card needs in every builder. The rest of this folder is loaded by the "frames" switch. */

/** What the saved setups add to the start card and the inspector. */
export interface FramesUi {
  createFramesCard(): HTMLElement;
  createFrameBadge(): HTMLElement;
  /** Returns the same element until what it shows has changed. */
  ownSetups(): HTMLElement;
  hasCurrentSetup(): boolean;
  applyStarter(style: StarterStyle): void;
}

interface SwitchResult {
  readonly message: string;
  readonly wasUnsaved: boolean;
  /** Absent when no step was recorded: Undo would then take back an earlier edit. */
  readonly undo?: () => void;
}

export const appliedMessage = (name: string, wasUnsaved: boolean): string =>
  t(wasUnsaved ? "set.toast.switchedUnsaved" : "set.toast.applied", { name });

export function announceSetupSwitch(inst: Inst, { message, wasUnsaved, undo }: SwitchResult): void {
  const action = undo && { label: t("set.undo"), run: undo };
  inst.pToast(message, { ms: wasUnsaved ? 12_000 : 7000, action, undoesStep: true });
  inst.raf(() => inst.fit());
}

export function announceStarter(inst: Inst, style: StarterStyle, wasUnsaved: boolean, undo?: () => void): void {
  const message = `${appliedMessage(styleLabel(style), wasUnsaved)} ${t("set.toast.starterHint")}`;
  announceSetupSwitch(inst, { message, wasUnsaved, undo });
}

/** Returns the function that gives the start card its frames. A click survives a refresh: unchanged buttons are kept. */
export function createStartFrames(inst: Inst, thumbs: Thumbs, frames: () => FramesUi | undefined): () => HTMLElement {
  const { store } = inst;
  const thumbOf = (style: StarterStyle) =>
    thumbs.thumbFor(`stt:${style.id}`, starterParams(store, style), { width: 52, height: 52 });

  function apply(style: StarterStyle): void {
    const ui = frames();
    if (ui) {
      ui.applyStarter(style);
      return;
    }
    const wasUnsaved = differsFromFactory(store);
    announceStarter(inst, style, wasUnsaved, store.applyStyle(style.params) ? () => store.undo() : undefined);
  }

  const card = (style: StarterStyle, pressed: boolean) =>
    h(
      "button",
      {
        type: "button",
        class: "style-card",
        title: styleTip(style),
        "aria-pressed": String(pressed),
        onclick: () => apply(style),
      },
      thumbOf(style),
      h("span", null, styleLabel(style)),
    );

  const build = rememberLast((own: HTMLElement | undefined, active: StarterStyle | undefined, _lang: string) =>
    stack(
      own,
      h("div", { class: "row" }, h("b", null, t("set.starters")), h("small", null, t("set.starters.sub"))),
      h(
        "div",
        { class: "starters", role: "group", "aria-label": t("style.aria") },
        ...STYLES.map((style) => card(style, style === active)),
      ),
    ),
  );

  return () => {
    const ui = frames();
    for (const style of STYLES) thumbOf(style);
    return build(ui?.ownSetups(), ui?.hasCurrentSetup() ? undefined : activeStyle(store), getLang());
  };
}
