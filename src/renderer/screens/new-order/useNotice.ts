import { useLayoutEffect, useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { LineRefusal } from "#shared/business/orders/price-draft.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

type DraftState = Pick<OrderDraft, "id" | "updatedAt">;

interface Notice {
  readonly text: string;
  readonly tone?: "success";
  /** It says what keeps the order from being taken. */
  readonly isObstacle?: boolean;
  /** What a blocked commit said about each line. */
  readonly refusals?: readonly LineRefusal[];
}

export interface Notices {
  readonly current: Notice | undefined;
  /** Goes up with each notice, so that one with the same words is rendered anew and a screen reader says it again. */
  readonly count: number;
  /** `about` is the draft state that the notice refers to. By default it is the one on screen. */
  readonly show: (notice: Notice, about?: DraftState) => void;
  readonly clear: () => void;
  readonly reportFailedWrite: (failure: unknown, logMessage: string) => void;
}

/** The screen's one notice. It is cleared by the first change of the draft after the state that it refers to. */
export function useNotice(draft: DraftState): Notices {
  const t = useStrings();
  const [shown, setShown] = useState<{ readonly notice: Notice; readonly about: DraftState }>();
  const [count, setCount] = useState(0);
  if (shown && (shown.about.id !== draft.id || draft.updatedAt > shown.about.updatedAt)) setShown(undefined);

  // A write fails some renders after it was started.
  const onScreen = useRef(draft);
  useLayoutEffect(() => {
    onScreen.current = draft;
  });

  const show: Notices["show"] = (notice, about = onScreen.current) => {
    setShown({ notice, about });
    setCount((earlier) => earlier + 1);
  };
  return {
    current: shown?.notice,
    count,
    show,
    clear: () => setShown(undefined),
    reportFailedWrite(failure, logMessage) {
      const rendered = renderError(failure, t);
      log.warn("orders", logMessage, { code: rendered.code ?? null });
      show({ text: errorText(rendered) });
    },
  };
}
