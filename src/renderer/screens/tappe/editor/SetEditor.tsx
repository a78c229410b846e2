/*
 * Edits one design, with the builder on one side and the links to questions on the other. The
 * design is turned into an editor state once, when the editor opens. From then on the design
 * editor holds the content, and every change it reports goes as a payload to the autosave, while
 * the name goes there by a way of its own. Later versions of the stored design arrive as props and
 * do not replace what is being edited. To show them, the whole editor has to be mounted again.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { setToState } from "#pattern/design/editing.ts";
import { sameDesignName } from "#pattern/design/set-choice.ts";
import { templateFor } from "#pattern/design/stored-template.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { BuilderHost } from "#ui/builder/BuilderHost.tsx";
import { Alert } from "#ui/components/Alert.tsx";
import { cn } from "#ui/components/cn.ts";
import { createDesignEditor } from "#ui/features/tappe/customise/design-editor.ts";
import { openingState } from "#ui/features/tappe/customise/design-payload.ts";
import { SaveChip } from "#ui/features/tappe/customise/SaveChip.tsx";
import { useAutosave } from "#ui/features/tappe/customise/useAutosave.ts";
import { useLinkedBuilder } from "#ui/features/tappe/customise/useLinkedBuilder.ts";
import { LinksToggle } from "#ui/features/tappe/links/LinksToggle.tsx";
import { TillLinksPanel } from "#ui/features/tappe/links/TillLinksPanel.tsx";
import { DesignActions, DesignBadge } from "#ui/screens/tappe/DesignActions.tsx";
import { NameField } from "#ui/screens/tappe/editor/NameField.tsx";
import { useOptionNaming } from "#ui/screens/tappe/useOptionNaming.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface SetEditorProps {
  /**
   * Its content is read when the editor opens. Later versions change only whether it is active, the default, the question
   * that chooses the design, and the name in notices. Of anything else that was changed elsewhere the editor says so.
   */
  readonly set: TappeSet;
  readonly tiles: readonly TappeTile[];
  readonly fields: readonly TappeField[];
  readonly fieldsFailed: boolean;
  readonly userId: string;
  readonly offersDefault: boolean;
}

export function SetEditor(props: SetEditorProps) {
  const t = useStrings();
  // Serves as the key of the editor. Raising it, say from 0 to 1, makes React discard the editor
  // with all its state and open a new one from the design as it is stored by then.
  const [reloads, setReloads] = useState(0);
  if (templateFor(props.set).status === "ready") {
    return <Editor key={reloads} {...props} onReload={() => setReloads(reloads + 1)} />;
  }
  // Merely opening a newer till's design would save it without the sizes that this one does not know.
  return (
    <p role="status" className="p-screen text-muted-foreground">
      {t.tappeUnavailable}
    </p>
  );
}

function Editor(props: SetEditorProps & { readonly onReload: () => void }) {
  const { set, tiles, fields, fieldsFailed, userId, offersDefault, onReload } = props;
  const t = useStrings();
  // Can change while the editor is open, when the design is retired or restored. It stops the
  // saves, disables the name and, as the builder's key, mounts the builder afresh.
  const readOnly = !set.active;
  // Has no setter, so it stays the design of the first render while set moves on with the
  // database.
  const [opened] = useState(set);
  // The initialiser runs once per mount. Built during each render, the editor would lose its
  // changes and its undo steps.
  const [editor] = useState(() => {
    const state = openingState(setToState(set, tiles, fields, { sample: true }));
    return createDesignEditor({ set, opened: state, tiles });
  });
  const { builder, panel } = useLinkedBuilder({ editor, set, tiles, fields, readOnly });
  const { saver, status } = useAutosave(set, userId, readOnly);
  // Empty until something is typed, and empty again when only spaces are. In both cases the name
  // of the design is used instead.
  const [typedName, setTypedName] = useState("");
  // Read once: the name is saved soon after it is typed, and the warning must stay.
  const option = useOptionNaming(opened);
  // With the option "Classic" and a design opened as "Classic", typing "Rose" turns the note into
  // a warning, and typing "Classic" again turns it back.
  const isRenamed = option !== undefined && !sameDesignName(option, typedName || opened.name);
  // The panel is hidden by its class and stays mounted, so it keeps its state while it is closed.
  const [showsLinks, setShowsLinks] = useState(true);
  // Saves once on opening, because the opening state may already differ from the stored design,
  // for example by a size that the template does not list. After that it saves on each change,
  // until the cleanup ends the subscription. A retired design does neither.
  useEffect(() => {
    if (readOnly) return undefined;
    const save = () => saver.change(editor.payload());
    save();
    return editor.subscribe(save);
  }, [saver, editor, readOnly]);

  // A design that becomes the default takes over the question that chooses among designs.
  const followDefault = useEffectEvent((isDefault: boolean) => {
    if (!isDefault) return;
    const choice = set.groupBindings.find(({ groupId }) => groupId === TAPPE_SET_CHOICE_GROUP);
    editor.followSetChoice(choice ?? null);
  });
  // Runs on opening and when the default changes hands, not on other changes to the design.
  useEffect(() => followDefault(set.isDefault), [set.isDefault]);

  // May be called twice with the same text. The trimmed copy is for display here, while the saver
  // gets the text as it was typed.
  function rename(name: string) {
    setTypedName(name.trim());
    saver.rename(name);
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-near px-group pt-near pb-group">
      <div className="flex items-center gap-field">
        <NameField initialName={opened.name} disabled={readOnly} onCommit={rename} />
        <DesignBadge set={set} />
        {!readOnly && <SaveChip status={status} onRetry={() => void saver.flush()} onReload={onReload} />}
        <div className="ms-auto flex shrink-0 items-center gap-near">
          <DesignActions set={set} name={typedName || set.name} offersDefault={offersDefault} />
          <LinksToggle isOpen={showsLinks} onChange={setShowsLinks} />
        </div>
      </div>
      {option !== undefined && (
        <p role="status" className={cn("text-xs", isRenamed ? "text-warning" : "text-muted-foreground")}>
          <bdi>{fill(t.tdRenameNamed, { option })}</bdi>
        </p>
      )}
      {fieldsFailed && (
        <Alert role="status" variant="warning">
          {t.tdFieldsFailed}
        </Alert>
      )}
      {readOnly && <Alert role="status">{t.tdReadOnlyRetired}</Alert>}
      <div className="flex min-h-0 flex-1 gap-field">
        <div className="min-w-0 flex-1">
          <BuilderHost key={String(readOnly)} {...builder} />
        </div>
        <div className={showsLinks ? "contents" : "hidden"}>
          <TillLinksPanel {...panel} />
        </div>
      </div>
    </div>
  );
}
