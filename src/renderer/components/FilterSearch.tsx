import Search from "lucide-react/icons/search";
import X from "lucide-react/icons/x";
import { type KeyboardEvent, type Ref, useImperativeHandle, useRef } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { useFirstFocus } from "#ui/components/focus/modal-focus.tsx";
import { Input } from "#ui/components/Input.tsx";
import { SCAN_BOX } from "#ui/components/scans.ts";
import {
  SEARCH_HINT_PADDING,
  SEARCH_SHORTCUT,
  SearchShortcutHint,
  useSearchShortcut,
} from "#ui/components/search-shortcut.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface FilterSearchProps {
  readonly value: string;
  readonly onChange: (text: string) => void;
  /** Also the box's accessible name. */
  readonly placeholder: string;
  readonly hint?: string | undefined;
  readonly autoFocus?: boolean | undefined;
  /**
   * Called on Enter with the input's current text. Use it rather than state: a scanner types a whole number and Enter
   * within 30 ms, faster than the screen renders.
   */
  readonly onSubmit?: ((text: string) => void) | undefined;
  readonly inputRef?: Ref<HTMLInputElement> | undefined;
  /** Whether it takes what is scanned anywhere on its page. */
  readonly isScanBox?: boolean | undefined;
  /** Whether the search shortcut focuses this input. */
  readonly shortcut?: boolean | undefined;
  /** Replaces the default width. */
  readonly className?: string | undefined;
}

export function FilterSearch({
  value,
  onChange,
  placeholder,
  hint,
  autoFocus = false,
  onSubmit,
  inputRef,
  isScanBox = false,
  shortcut = true,
  className = "max-w-96 grow basis-48",
}: FilterSearchProps) {
  const t = useStrings();
  const input = useRef<HTMLInputElement>(null);
  useImperativeHandle(inputRef, () => input.current as HTMLInputElement, []);
  useFirstFocus(input, autoFocus);
  useSearchShortcut(input, { enabled: shortcut, passThroughWhenFocused: false });
  const hasHint = shortcut && value === "";

  function submit(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onSubmit?.(event.currentTarget.value);
  }

  function clear() {
    onChange("");
    input.current?.focus();
  }

  return (
    <div className={className}>
      <div className="relative">
        <Search
          aria-hidden
          className="pointer-events-none absolute inset-y-0 start-2.5 my-auto size-4 text-muted-foreground"
        />
        <Input
          {...(isScanBox && SCAN_BOX)}
          ref={input}
          type="search"
          // An empty input and its placeholder take the page's direction.
          dir={value === "" ? undefined : "auto"}
          aria-label={placeholder}
          aria-keyshortcuts={shortcut ? SEARCH_SHORTCUT.ariaKeyShortcuts : undefined}
          placeholder={placeholder}
          value={value}
          onChange={(event) => onChange(event.currentTarget.value)}
          onKeyDown={submit}
          // The text may run against the page's direction, so both sides are padded.
          className={cn("text-ellipsis", value === "" ? cn("ps-9", hasHint && SEARCH_HINT_PADDING) : "px-9")}
        />
        <SearchShortcutHint visible={hasHint} />
        {value !== "" && (
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={t.filterClearSearch}
            className="absolute inset-y-0 end-0 after:-inset-1.5"
            onClick={clear}
          >
            <X />
          </Button>
        )}
      </div>
      {hint && (
        // In a filter bar it may run on under the next filter.
        <p className="mt-0.5 text-xs text-muted-foreground in-data-[slot=filter-bar]:w-0 in-data-[slot=filter-bar]:whitespace-nowrap">
          {hint}
        </p>
      )}
    </div>
  );
}
