/*
 * Shows the builder and the till links panel side by side for one design, and saves their edits as
 * they are made. The outer view waits for the questions and then mounts an editor, which lives as
 * long as the same set is shown and no reload is asked for. Each change flows from the garment
 * editor to the saver, whose status the chip displays. The design can also be saved under a new
 * name, and the order then picks that copy.
 */
import Copy from "lucide-react/icons/copy";
import { useEffect, useEffectEvent, useState } from "react";
import type { ReadyResolution } from "#pattern/design/resolve.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { BuilderHost } from "#ui/builder/BuilderHost.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useCountry } from "#ui/components/country.ts";
import { createSet } from "#ui/db/tappe/set-writes.ts";
import { PreviewLoading } from "#ui/features/image-libraries/PreviewBody.tsx";
import { openingState } from "#ui/features/tappe/customise/design-payload.ts";
import { createGarmentEditor } from "#ui/features/tappe/customise/garment-editor.ts";
import { SaveChip } from "#ui/features/tappe/customise/SaveChip.tsx";
import { useAutosave } from "#ui/features/tappe/customise/useAutosave.ts";
import { useLinkedBuilder } from "#ui/features/tappe/customise/useLinkedBuilder.ts";
import { LinksToggle } from "#ui/features/tappe/links/LinksToggle.tsx";
import { TillLinksPanel } from "#ui/features/tappe/links/TillLinksPanel.tsx";
import { pickDesign, uniqueDesignName } from "#ui/features/tappe/preview/design-choice.ts";
import { DesignNameDialog } from "#ui/features/tappe/preview/DesignNameDialog.tsx";
import type { TappeAdjust, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { NO_FIELDS, useTappeFields } from "#ui/features/tappe/tappe-reads.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

const LINKS_OPEN_FROM_PX = 1400;

interface CustomiseViewProps {
  readonly resolution: ReadyResolution;
  readonly design: TappeOrderDesign;
  readonly adjust: TappeAdjust;
  readonly userId: string;
}

/** Edits a garment's design for every order that uses it, while showing this garment's own sizes and strips. */
export function CustomiseView(props: CustomiseViewProps) {
  const t = useStrings();
  const questions = useTappeFields();
  // Part of the editor's key: raising it remounts the editor, which discards its state and starts
  // again from the current resolution.
  const [reloads, setReloads] = useState(0);
  // The editor is created once and keeps the questions of its first render, so it must not mount
  // before they have loaded. If they fail to load, it opens with none.
  if (questions.status === "loading") return <PreviewLoading>{t.customiseLoading}</PreviewLoading>;
  return (
    <Editor
      key={`${props.resolution.set.id} ${reloads}`}
      {...props}
      onReload={() => setReloads(reloads + 1)}
      fields={questions.status === "ready" ? questions.fields : NO_FIELDS}
    />
  );
}

function Editor({
  resolution,
  design,
  adjust,
  userId,
  fields,
  onReload,
}: CustomiseViewProps & { readonly fields: readonly TappeField[]; readonly onReload: () => void }) {
  const t = useStrings();
  const { database } = useBoot();
  const { set } = resolution;
  const country = useCountry();
  // The garment editor outlives many renders, and through this it reaches the newest `onEntry`
  // instead of the first one.
  const answer = useEffectEvent(adjust.onEntry);
  // The initialiser runs on the first render only. Later values of `design`, `adjust` or `country`
  // do not reach this object, and a new one for each render would lose the edits.
  const [editor] = useState(() =>
    createGarmentEditor({
      set,
      opened: openingState(resolution.state),
      tiles: design.tiles,
      fields: adjust.fields,
      options: design.options,
      country,
      entries: adjust.entries,
      // A question that is not in the list gets an empty name.
      nameOf: (id) => fields.find((field) => field.id === id)?.label ?? "",
      onEntry: (entry) => answer(entry),
    }),
  );
  const { builder, panel } = useLinkedBuilder({ editor, set, tiles: design.tiles, fields });
  const { saver, status } = useAutosave(set, userId);
  // Hands the saver the whole payload after each change, not the difference. The effect returns
  // the unsubscribe function, so a replaced saver hears nothing more from here.
  useEffect(() => editor.subscribe(() => saver.change(editor.payload())), [saver, editor]);
  // The window's width decides only how the panel starts; resizing later does not open or close
  // it. A closed panel is hidden by a class and stays mounted.
  const [showsLinks, setShowsLinks] = useState(innerWidth >= LINKS_OPEN_FROM_PX);
  const [isCopying, setCopying] = useState(false);

  // Gives the dialog the error code when the copy could not be created, and `undefined` on
  // success.
  async function saveAsNew(name: string) {
    const { businessLine, templateId, templateVersion } = set;
    const payload = saver.latest();
    // Only the default design's question chooses among designs.
    const groupBindings = payload.groupBindings.filter(({ groupId }) => groupId !== TAPPE_SET_CHOICE_GROUP);
    // The order matters: the payload carries the old name and the unfiltered bindings, and the
    // fields after it replace them.
    const copy = await createSet(database, userId, {
      ...payload,
      groupBindings,
      name,
      businessLine,
      templateId,
      templateVersion,
    });
    // The order switches to the copy only when it exists; after a failure it keeps its present
    // design.
    if (!copy.ok) return copy.code;
    pickDesign(design, adjust, copy.value);
    return undefined;
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-near px-group py-near">
      <div className="flex items-center gap-field">
        <SaveChip status={status} onRetry={() => void saver.flush()} onReload={onReload} />
        <p className="flex-1 text-xs text-muted-foreground">
          <bdi>{fill(t.customiseHint, { name: set.name })}</bdi>
        </p>
        <Button variant="outline" size="sm" onClick={() => setCopying(true)}>
          <Copy />
          {t.customiseSaveAsNew}
        </Button>
        <LinksToggle isOpen={showsLinks} onChange={setShowsLinks} />
      </div>
      <div className="flex min-h-0 flex-1 gap-field">
        <div className="min-w-0 flex-1">
          <BuilderHost {...builder} />
        </div>
        <div className={showsLinks ? "contents" : "hidden"}>
          <TillLinksPanel {...panel} />
        </div>
      </div>
      {isCopying && (
        <DesignNameDialog
          title={t.customiseCopyTitle}
          help={fill(t.customiseCopyHelp, { name: set.name })}
          // Not `fill`, whose direction marks would become part of the name.
          initialName={uniqueDesignName(t.designCopyName.split("{name}").join(set.name), design.activeSets)}
          onConfirm={saveAsNew}
          onClose={() => setCopying(false)}
        />
      )}
    </div>
  );
}
