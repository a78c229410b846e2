import Copy from "lucide-react/icons/copy";
import Link2 from "lucide-react/icons/link-2";
import { useEffect, useEffectEvent, useState } from "react";
import { toast } from "sonner";
import { setToState } from "#pattern/design/editing.ts";
import type { ReadyResolution } from "#pattern/design/resolve.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import type { SetState } from "#shared/utils/garment-design.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { saveBeforeLeaving } from "#ui/boot/last-saves.ts";
import { BuilderHost } from "#ui/builder/BuilderHost.tsx";
import { completeState, defaultParams } from "#ui/builder/store/state.ts";
import { Button } from "#ui/components/Button.tsx";
import { createSet, saveSet } from "#ui/db/tappe/set-writes.ts";
import { PreviewLoading } from "#ui/features/image-libraries/PreviewBody.tsx";
import { payloadOfEdit, payloadOfSet, type TillLinks } from "#ui/features/tappe/customise/design-payload.ts";
import { createDesignSaver, type SaveStatus } from "#ui/features/tappe/customise/design-saver.ts";
import { SaveChip } from "#ui/features/tappe/customise/SaveChip.tsx";
import { useLinkedBuilder } from "#ui/features/tappe/customise/useLinkedBuilder.ts";
import { TillLinksPanel } from "#ui/features/tappe/links/TillLinksPanel.tsx";
import { pickDesign, uniqueDesignName } from "#ui/features/tappe/preview/design-choice.ts";
import { DesignNameDialog } from "#ui/features/tappe/preview/DesignNameDialog.tsx";
import type { TappeAdjust, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { useTappeFields } from "#ui/features/tappe/tappe-reads.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

const LINKS_OPEN_FROM_PX = 1400;
const NO_FIELDS: readonly TappeField[] = [];

interface CustomiseViewProps {
  readonly resolution: ReadyResolution;
  readonly design: TappeOrderDesign;
  readonly adjust: TappeAdjust | undefined;
  readonly userId: string;
}

/** Edits a garment's design for every order that uses it, while showing this garment's own sizes and strips. */
export function CustomiseView(props: CustomiseViewProps) {
  const t = useStrings();
  const questions = useTappeFields();
  if (questions.status === "loading") return <PreviewLoading>{t.customiseLoading}</PreviewLoading>;
  return (
    <Editor
      key={props.resolution.set.id}
      {...props}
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
}: CustomiseViewProps & { readonly fields: readonly TappeField[] }) {
  const t = useStrings();
  const { database } = useBoot();
  const { set } = resolution;
  const [opened] = useState(() => ({ set, state: garmentState(resolution, design.tiles) }));
  const { builder, panel, state, links } = useLinkedBuilder({
    set,
    initialState: opened.state,
    tiles: design.tiles,
    fields,
  });
  const { saver, status } = useAutosave(opened, state, links, userId);
  const [showsLinks, setShowsLinks] = useState(innerWidth >= LINKS_OPEN_FROM_PX);
  const [isCopying, setCopying] = useState(false);

  async function saveAsNew(name: string) {
    const { businessLine, templateId, templateVersion } = set;
    const payload = saver.latest();
    // Only the default design's question chooses among designs.
    const groupBindings = payload.groupBindings.filter(({ groupId }) => groupId !== TAPPE_SET_CHOICE_GROUP);
    const copy = await createSet(database, userId, {
      ...payload,
      groupBindings,
      name,
      businessLine,
      templateId,
      templateVersion,
    });
    if (!copy.ok) return copy.code;
    pickDesign(design, adjust, copy.value);
    return undefined;
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-near px-group py-near">
      <div className="flex items-center gap-field">
        <SaveChip status={status} onRetry={() => void saver.flush()} />
        <p className="flex-1 text-xs text-muted-foreground">
          <bdi>{fill(t.customiseHint, { name: set.name })}</bdi>
        </p>
        <Button variant="outline" size="sm" onClick={() => setCopying(true)}>
          <Copy />
          {t.customiseSaveAsNew}
        </Button>
        <Button
          variant="outline"
          size="icon-sm"
          aria-label={showsLinks ? t.tdLinksHide : t.tdLinksShow}
          title={showsLinks ? t.tdLinksHide : t.tdLinksShow}
          aria-pressed={showsLinks}
          onClick={() => setShowsLinks(!showsLinks)}
        >
          <Link2 />
        </Button>
      </div>
      <div className="flex min-h-0 flex-1 gap-field">
        <div className="min-w-0 flex-1">
          <BuilderHost {...builder} />
        </div>
        {showsLinks && <TillLinksPanel {...panel} />}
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

/** Completed as the builder completes it, so that what the builder adds never counts as an edit. */
function garmentState(resolution: ReadyResolution, tiles: readonly TappeTile[]): SetState {
  const own = setToState(resolution.set, tiles, NO_FIELDS, { sample: false });
  const answered = Object.entries(resolution.state.groupAssignments).filter(([, tileId]) => tileId);
  const groupAssignments = { ...own.groupAssignments, ...Object.fromEntries(answered) };
  return completeState({ ...own, params: resolution.state.params, groupAssignments }, defaultParams());
}

function useAutosave(
  opened: { readonly set: TappeSet; readonly state: SetState },
  state: SetState,
  links: TillLinks,
  userId: string,
) {
  const t = useStrings();
  const { database } = useBoot();
  const { set } = opened;
  const [status, setStatus] = useState<SaveStatus>({ kind: "upToDate" });
  const [openedLinks] = useState(links);
  const [saver] = useState(() =>
    createDesignSaver(payloadOfSet(set), (changes) => saveSet(database, userId, set.id, changes), setStatus),
  );
  useEffect(() => {
    if (state !== opened.state || links !== openedLinks)
      saver.change(payloadOfEdit(opened.set, opened.state, state, links));
  }, [saver, opened, openedLinks, state, links]);

  const saveLast = useEffectEvent(async () => {
    const refusal = await saver.flush();
    if (!refusal) return;
    toast.error(fill(t.customiseLastSaveFailed, { name: set.name }), { description: tappeWriteErrorText(t, refusal) });
  });
  useEffect(() => {
    const leave = saveBeforeLeaving(() => saveLast());
    return () => void leave();
  }, []);
  return { saver, status };
}
