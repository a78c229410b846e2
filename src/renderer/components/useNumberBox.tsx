import {
  type ChangeEvent,
  type CompositionEvent,
  type FocusEvent,
  type KeyboardEvent,
  useContext,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from "react";
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";
import type { NumberReading, NumberRefusal } from "#shared/utils/typed-number.ts";
import { useCaret, useSelectedText } from "#ui/components/caret.ts";
import { FieldError } from "#ui/components/Field.tsx";
import { afterPress } from "#ui/components/focus/after-press.ts";
import { MoneyRefusalContext, type RefusalReporter } from "#ui/components/money-refusals.tsx";

interface NumberBox {
  readonly value: number | undefined;
  /** Text from an earlier time that the box was open, which the host has kept. */
  readonly unread?: string | undefined;
  /** `unread` is the text when it is refused. */
  readonly onChange: (value: number | undefined, unread: string | undefined) => void;
  readonly onRefusal?: RefusalReporter | undefined;
  readonly read: (text: string) => NumberReading;
  readonly write: (value: number) => string;
  readonly explain: (reason: NumberRefusal) => string;
  /** Separates the thousands while somebody types. */
  readonly groupsDigits?: boolean;
  /** For a number that is never absent: until the text is one, the number from before the typing counts. */
  readonly isRequired?: boolean;
}

/**
 * What every box that takes a number is made of. Its text stays as typed: either all of it is read, or it is marked,
 * says how to write it, and reports itself, so that its form does not go on. The reason is shown on leaving the box, and
 * at a key that may end the form.
 *
 * Whoever gives it the focus, typing replaces the number that stands in it. A second click sets the caret.
 */
export function useNumberBox(options: NumberBox) {
  const { value, unread, onChange, onRefusal, read, write, explain } = options;
  const { groupsDigits = false, isRequired = false } = options;
  const trackInScope = useContext(MoneyRefusalContext);
  const key = useId();
  const placeCaret = useCaret();
  const selection = useSelectedText();
  const [draft, setDraft] = useState<string | null>(unread ?? null);
  /** What an input method is composing. It would insert its digits once more into a text that is rewritten meanwhile. */
  const [composed, setComposed] = useState<string | null>(null);
  const [shownRefusal, setShownRefusal] = useState(() => refusalIn(read(unread ?? "")));
  const box = useRef({ isTyping: false, emitted: value, unread, beforeTyping: value, refusal: shownRefusal });
  const text = draft ?? (value === undefined ? "" : write(value));

  function report(reason: NumberRefusal | null) {
    if (reason === box.current.refusal) return;
    box.current.refusal = reason;
    (onRefusal ?? trackInScope?.(key))?.(reason);
  }

  /** Without a text the box shows its number. */
  function show(kept: string | undefined) {
    const reason = refusalIn(read(kept ?? ""));
    setDraft(kept ?? null);
    setShownRefusal(reason);
    report(reason);
  }

  function change(input: HTMLInputElement, edit: Edit) {
    const typed = foldDecimalToAscii(input.value);
    const regrouped = groupsDigits ? grouped(typed, text, edit) : undefined;
    const next = regrouped ?? typed;
    selection.release();
    setComposed(edit.isComposing ? input.value : null);
    if (next !== input.value && !edit.isComposing) {
      const caret = input.selectionStart ?? typed.length;
      placeCaret(input, regrouped === undefined ? caret : caretIn(regrouped, typed.slice(0, caret), edit, text));
    }
    if (draft === null) box.current.beforeTyping = value;
    box.current.isTyping = true;
    setDraft(next);

    const reading = read(next);
    const reason = refusalIn(reading);
    const amount = reading.kind === "value" ? reading.value : isRequired ? box.current.beforeTyping : undefined;
    box.current.emitted = amount;
    box.current.unread = reason === null ? undefined : storable(next);
    onChange(amount, box.current.unread);
    report(reason);
    setShownRefusal((shown) => shown && reason);
  }

  function leave({ currentTarget }: FocusEvent) {
    // The window has lost the focus. Somebody who returns to it goes on typing.
    if (currentTarget === document.activeElement) return;
    selection.release();
    box.current.isTyping = false;
    if (box.current.refusal === null) setDraft(null);
    afterPress(() => setShownRefusal(box.current.refusal));
  }

  const takeFromOutside = useEffectEvent((amount: number | undefined) => {
    if (box.current.isTyping || amount === box.current.emitted) return;
    box.current.emitted = amount;
    box.current.beforeTyping = amount;
    // Text that the host keeps stays until somebody corrects it.
    show(unread);
  });
  useEffect(() => takeFromOutside(value), [value]);

  /** Another box may edit the same text, or an undo bring it back. */
  const takeUnreadFromOutside = useEffectEvent((kept: string | undefined) => {
    if (box.current.isTyping || kept === box.current.unread) return;
    box.current.unread = kept;
    show(kept);
  });
  useEffect(() => takeUnreadFromOutside(unread), [unread]);

  // On unmount the error is withdrawn, or it would block the form for good.
  const withdraw = useEffectEvent(() => report(null));
  useEffect(() => () => withdraw(), []);

  const messageId = `${key}-refusal`;
  return {
    isRefused: shownRefusal !== null,
    message: shownRefusal && <FieldError id={messageId}>{explain(shownRefusal)}</FieldError>,
    messageId: shownRefusal ? messageId : undefined,
    forgetDraft: () => show(undefined),
    inputProps: {
      dir: "ltr",
      autoComplete: "off",
      value: composed ?? text,
      onChange: ({ currentTarget, nativeEvent }: ChangeEvent<HTMLInputElement>) =>
        change(currentTarget, nativeEvent as InputEvent),
      onCompositionEnd: ({ currentTarget, data }: CompositionEvent<HTMLInputElement>) =>
        change(currentTarget, { inputType: "insertCompositionText", data, isComposing: false }),
      ...selection.handlers,
      onFocus: (event: FocusEvent<HTMLInputElement>) => {
        if (!box.current.isTyping) selection.handlers.onFocus(event);
      },
      onBlur: leave,
      onKeyDown: ({ key: pressed }: KeyboardEvent) => {
        if (!/^(?:Enter|F\d+)$/.test(pressed)) return;
        box.current.isTyping = false;
        setShownRefusal(box.current.refusal);
      },
    },
  } as const;
}

type Edit = Pick<InputEvent, "inputType" | "data" | "isComposing">;

/** A shortened text must not become a number. */
const storable = (text: string): string =>
  text.length > MAX_SHORT_TEXT_LENGTH ? `${text.slice(0, MAX_SHORT_TEXT_LENGTH - 1)}…` : text;

const refusalIn = (reading: NumberReading): NumberRefusal | null =>
  reading.kind === "refused" ? reading.reason : null;

/** More digits would not be kept exactly. */
const DIGITS = /^[0-9]{1,15}$/;

const isGroupedDigits = (text: string): boolean => {
  const digits = text.replaceAll(",", "");
  return DIGITS.test(digits) && formatNumber(Number(digits)) === text;
};

/**
 * Returns the text with its thousands separated, unless it holds more than digits. Only the separators that the box put
 * there itself are moved: one that somebody types or pastes has a meaning.
 */
function grouped(typed: string, before: string, { inputType, data }: Edit): string | undefined {
  const isEdit = inputType.startsWith("delete") || DIGITS.test(foldDecimalToAscii(data ?? ""));
  const digits = isEdit && isGroupedDigits(before) ? typed.replaceAll(",", "") : typed;
  return DIGITS.test(digits) ? formatNumber(Number(digits)) : undefined;
}

/** Returns the caret's place behind the same digit. Delete before a separator removes nothing, but goes past it. */
function caretIn(next: string, beforeCaret: string, { inputType }: Edit, before: string): number {
  const isPastSeparator = inputType === "deleteContentForward" && next === before;
  let digits = beforeCaret.replaceAll(",", "").length;
  let caret = 0;
  while (digits > 0 && caret < next.length) if (next.charAt(caret++) !== ",") digits--;
  return isPastSeparator ? caret + 1 : caret;
}
