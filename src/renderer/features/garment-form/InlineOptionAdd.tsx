/*
 * Adds a new option from inside the form: the trimmed text goes to onAdd through run, by the
 * button or by Enter. An error reported by the write hook shows under the box, and the text stays
 * there for another try.
 */
import { type KeyboardEvent, useState } from "react";
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { Button } from "#ui/components/Button.tsx";
import { Input } from "#ui/components/Input.tsx";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface InlineOptionAddProps {
  readonly onAdd: (label: string) => Promise<void>;
  /** The new option will ask for an amount. */
  readonly priced: boolean;
}

export function InlineOptionAdd({ onAdd, priced }: InlineOptionAddProps) {
  const t = useStrings();
  const [text, setText] = useState("");
  const { run, isBusy, error } = useWrite("orders");
  const label = text.trim();

  async function add() {
    // The button is off for a blank text, but Enter comes here without it, so the check is needed
    // here as well.
    if (label === "") return;
    // text is the one from the render that started the write. If "Silk" was sent and the box now
    // holds "Silk blue", " blue" remains. If its beginning was changed meanwhile, nothing is cut.
    const wasAdded = await run("an option could not be added", () => onAdd(label));
    // The box stays editable during the write, so only the text that was added is removed from it.
    if (wasAdded) setText((now) => (now.startsWith(text) ? now.slice(text.length) : now));
  }

  function addOnEnter(event: KeyboardEvent) {
    // An Enter that confirms input method text must not add the option.
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    // Keeps Enter from submitting a form around the box.
    event.preventDefault();
    void add();
  }

  return (
    <div className="grid max-w-72 gap-tight">
      <div className="flex gap-near">
        <Input
          aria-label={t.orderAddOptionLabel}
          placeholder={t.orderAddOptionPlaceholder}
          autoComplete="off"
          maxLength={MAX_SHORT_TEXT_LENGTH}
          value={text}
          onChange={(event) => setText(event.currentTarget.value)}
          onKeyDown={addOnEnter}
        />
        <Button variant="outline" size="sm" disabled={label === "" || isBusy} onClick={() => void add()}>
          {isBusy ? t.orderAddOptionPending : t.orderAddOptionAction}
        </Button>
      </div>
      <p className="text-xs text-muted-foreground">{priced ? t.orderAddOptionNote : t.orderAddOptionNoteFree}</p>
      <p role="status" className="text-xs font-label text-destructive empty:hidden">
        {error && t.orderAddOptionFailed}
      </p>
    </div>
  );
}
