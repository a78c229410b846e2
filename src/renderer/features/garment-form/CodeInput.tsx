/*
 * Draws a text box over a layer that repeats the typed text invisibly and shows the rest of a
 * matching code right after it. Focus, selection, input, scroll and composition events feed the
 * state that decides on each render whether there is a completion, and the key handler accepts
 * that same completion through onChange. The parent owns the value, so accepted text appears only
 * once it comes back as a prop.
 */
import { type ChangeEvent, type KeyboardEvent, type SyntheticEvent, useLayoutEffect, useRef, useState } from "react";
import { cn } from "#ui/components/cn.ts";
import { Input } from "#ui/components/Input.tsx";
import { asKnownCode, firstCompletion, firstStrongDir } from "#ui/features/garment-form/codes.ts";
import { useLanguage } from "#ui/strings/language.tsx";

interface CodeInputProps {
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly codes: readonly string[];
  readonly disabled: boolean;
  readonly invalid: boolean;
  readonly maxLength: number;
  readonly "aria-label": string;
  readonly id?: string | undefined;
}

/** Shows the rest of a known code behind the caret. Tab, End and the forward arrow accept it. */
export function CodeInput({ value, onChange, codes, disabled, invalid, maxLength, ...named }: CodeInputProps) {
  const { direction: pageDirection } = useLanguage();
  const [isFocused, setFocused] = useState(false);
  const [isComposing, setComposing] = useState(false);
  const [isCaretAtEnd, setCaretAtEnd] = useState(false);
  const [isAfterDeletion, setAfterDeletion] = useState(false);
  const [scrollLeft, setScrollLeft] = useState(0);

  // Without the check for a deletion, the letter just removed would be offered again at once, and
  // Tab would put it back.
  const completes = isFocused && isCaretAtEnd && !isComposing && !isAfterDeletion && !disabled;
  // The layer cuts the completion at value.length, so it has to line up with the typed text
  // character by character.
  const completion = completes ? firstCompletion(codes, value, maxLength) : undefined;
  // A code that starts with digits takes the direction of the letters in its completion. Digits alone run left to
  // right.
  const direction = firstStrongDir(completion ?? value) ?? (value === "" ? pageDirection : "ltr");

  // A code whose direction is opposite to the page's is still aligned under its label, so it must make room for its
  // completion.
  const runsAgainstPage = direction !== pageDirection;
  const frame = useRef<HTMLDivElement>(null);
  const rest = useRef<HTMLSpanElement>(null);
  // Has no dependency list, because the width can change with any render. With nothing suggested
  // the span is gone and the width is set to 0px.
  useLayoutEffect(() => {
    frame.current?.style.setProperty("--rest-width", `${rest.current?.getBoundingClientRect().width ?? 0}px`);
  });

  function followCaret({ currentTarget: box }: SyntheticEvent<HTMLInputElement>) {
    // Both ends must be at the end of the text: a selected part, even one that reaches the end,
    // stops the suggestion.
    setCaretAtEnd(box.selectionStart === box.value.length && box.selectionEnd === box.value.length);
    setScrollLeft(box.scrollLeft);
  }

  function change(event: ChangeEvent<HTMLInputElement>) {
    // A change event without an inputType counts as typing, not as a deletion.
    const { inputType = "" } = event.nativeEvent as Partial<InputEvent>;
    setAfterDeletion(inputType.startsWith("delete"));
    followCaret(event);
    onChange(asKnownCode(codes, event.currentTarget.value));
  }

  function acceptByKey(event: KeyboardEvent) {
    const isForward = event.key === (direction === "rtl" ? "ArrowLeft" : "ArrowRight");
    const accepts = isForward || event.key === "End" || (event.key === "Tab" && !event.shiftKey);
    // Without a completion each key passes through untouched.
    if (completion === undefined || !accepts) return;
    // Only the arrow is cancelled. Tab still leaves the box after accepting, and End still goes to
    // the end.
    if (isForward) event.preventDefault();
    onChange(completion);
  }

  return (
    <div ref={frame} className="relative rounded-control bg-card">
      {completion !== undefined && (
        <div
          aria-hidden
          dir={direction}
          className={cn(
            "pointer-events-none absolute inset-0 flex items-center overflow-hidden border border-transparent px-2.5 text-base whitespace-pre md:text-sm",
            runsAgainstPage && "justify-end",
          )}
        >
          <span style={{ translate: `${runsAgainstPage ? 0 : -scrollLeft}px` }}>
            <span className="invisible">{value}</span>
            <span ref={rest} className="bg-selected text-muted-foreground">
              {completion.slice(value.length)}
            </span>
          </span>
        </div>
      )}
      <Input
        {...named}
        dir={direction}
        className={cn("relative bg-transparent", runsAgainstPage && "pe-[calc(0.625rem+var(--rest-width))]!")}
        aria-autocomplete="inline"
        aria-invalid={invalid}
        autoComplete="off"
        spellCheck={false}
        disabled={disabled}
        maxLength={maxLength}
        value={value}
        onChange={change}
        onKeyDown={acceptByKey}
        onSelect={followCaret}
        onScroll={followCaret}
        onCompositionStart={() => setComposing(true)}
        onCompositionEnd={(event) => {
          setComposing(false);
          followCaret(event);
        }}
        onFocus={(event) => {
          setFocused(true);
          followCaret(event);
        }}
        onBlur={() => {
          // Composing is cleared here too, so that a composition left open cannot hold back
          // suggestions after the next focus.
          setFocused(false);
          setComposing(false);
        }}
      />
    </div>
  );
}
