/*
 * Edits the code, name and library of a tile. The state holds only the fields that were typed in,
 * laid over the current `tile`, so an untouched field follows a change that arrives while the form
 * is open. Submitting trims the values and hands the differences to `onSave`; writing and closing
 * are left to the parent.
 */
import { type FormEvent, useState } from "react";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MAX_TAPPE_CODE_LENGTH, MAX_TAPPE_LIBRARY_LENGTH, MAX_TAPPE_NAME_LENGTH } from "#shared/constants/patterns.ts";
import { Button } from "#ui/components/Button.tsx";
import { useDiscardQuestion } from "#ui/components/ConfirmDialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { createTypingWatch } from "#ui/components/typed-work.ts";
import type { TileChanges } from "#ui/db/tappe/tile-writes.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface TileFormProps {
  readonly tile: TappeTile;
  readonly libraryNames: readonly string[];
  readonly isBusy: boolean;
  /** Gets only what was typed and differs from the tile: the rest may have changed elsewhere meanwhile. */
  readonly onSave: (changes: TileChanges) => void;
  readonly onCancel: () => void;
}

export function TileForm({ tile, libraryNames, isBusy, onSave, onCancel }: TileFormProps) {
  const t = useStrings();
  const [typed, setTyped] = useState<Partial<Record<"code" | "name" | "library", string>>>({});
  // Typed text wins over the tile: after typing only a name, the code still comes from the tile.
  // The default gives the input a string when the tile has no library.
  const { code, name, library = "" } = { ...tile, ...typed };
  // The initializer runs once, so the same watch hears the input events for as long as the form is
  // mounted.
  const [typing] = useState(createTypingWatch);
  const { leave, question } = useDiscardQuestion("form", typing.hasTyped);
  const type = (text: typeof typed) => setTyped((before) => ({ ...before, ...text }));

  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault();
    // Spreading `false` adds no key, so equal fields are left out, and a space added at the end is
    // no change. A cleared library is sent as null: "zeh" replaced by blanks trims to "", which
    // differs, and becomes null.
    onSave({
      ...(code.trim() !== tile.code && { code: code.trim() }),
      ...(name.trim() !== tile.name && { name: name.trim() }),
      ...(library.trim() !== (tile.library ?? "") && { library: library.trim() || null }),
    });
  }

  return (
    <>
      <form
        className="grid grid-cols-1 gap-near"
        autoComplete="off"
        onSubmit={submit}
        onInput={typing.onInput}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // The question that comes now would hear it too, and close.
          event.stopPropagation();
          // Escape goes through the discard question, while the cancel button calls `onCancel`
          // directly.
          leave(onCancel);
        }}
      >
        <Field label={t.tdFieldCode} required>
          <Input
            autoFocus
            value={code}
            maxLength={MAX_TAPPE_CODE_LENGTH}
            onValueChange={(text) => type({ code: text })}
          />
        </Field>
        <Field label={t.tdFieldName} required>
          <Input value={name} maxLength={MAX_TAPPE_NAME_LENGTH} onValueChange={(text) => type({ name: text })} />
        </Field>
        <Field label={t.tdFieldLibrary} hint={t.tdLibraryHint}>
          <Input
            dir="ltr"
            value={library}
            maxLength={MAX_TAPPE_LIBRARY_LENGTH}
            suggestions={libraryNames}
            onValueChange={(text) => type({ library: text.toLowerCase() })}
          />
        </Field>
        <div className="flex gap-near">
          <Button type="submit" variant="secondary" size="sm" disabled={isBusy || !code.trim() || !name.trim()}>
            {t.tdSave}
          </Button>
          <Button variant="ghost" size="sm" onClick={onCancel}>
            {t.tdCancel}
          </Button>
        </div>
      </form>
      {question}
    </>
  );
}
