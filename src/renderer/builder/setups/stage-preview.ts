import type { ParamMap } from "#pattern/template/params.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { paintParams, stripsSignature } from "#ui/builder/thumbs/paint-params.ts";

const DELAY_MS = 60;

export interface Preview {
  readonly params: ParamMap;
  readonly label: string;
  readonly hint: string;
}

/** The user's design in other frames, laid over the stage. Moving quickly through a list draws only the last. */
export class StagePreview {
  readonly #inst: Inst;
  readonly #canvas = h("canvas", { "aria-hidden": "true" });
  readonly #caption = h("p", { role: "status" });
  readonly #overlay = h("div", { class: "stage-preview" }, this.#canvas, this.#caption);
  #signature = "";
  #timer: number | undefined;

  constructor(inst: Inst) {
    this.#inst = inst;
  }

  schedule(preview: Preview | undefined): void {
    this.#inst.clearTimeout(this.#timer);
    this.#timer = this.#inst.setTimeout(() => (preview ? this.#show(preview) : this.hide()), DELAY_MS);
  }

  hide(): void {
    this.#inst.clearTimeout(this.#timer);
    this.#overlay.remove();
  }

  #show({ params, label, hint }: Preview): void {
    const { store } = this.#inst;
    const stage = this.#inst.q(".stage");
    if (!stage) return;
    if (this.#overlay.parentNode !== stage) stage.append(this.#overlay);
    this.#caption.replaceChildren(h("b", { dir: "auto" }, label), " ", hint);
    const size = { width: Math.max(120, stage.clientWidth - 40), height: Math.max(120, stage.clientHeight - 90) };
    const signature = JSON.stringify([params, size, stripsSignature(store)]);
    if (signature === this.#signature) return;
    this.#signature = signature;
    paintParams(store, params, this.#canvas, { ...size, active: true, withStrips: true });
  }
}
