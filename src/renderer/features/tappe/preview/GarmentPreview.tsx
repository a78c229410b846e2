/*
 * Shows a garment's preview in a side panel and, on demand, in an enlarged dialog where its design
 * can be changed. `usePreview` holds the picked view, whether the dialog is open and whether
 * customising is wanted, and derives from these the set to show and whether it can be edited. The
 * panel, the dialog and the view switch read that one object, so a view picked in either place
 * applies to both. A picture plan goes to `PreviewBody` and a resolved design to `TappeSetBody`.
 * The builder replaces the sheet in the dialog only while the design is ready and answers are
 * taken.
 */
import Maximize2 from "lucide-react/icons/maximize-2";
import Plus from "lucide-react/icons/plus";
import { type ComponentProps, lazy, Suspense, useState } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { IconAction } from "#ui/components/IconAction.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { Segmented } from "#ui/components/Segmented.tsx";
import type { PreviewPlan } from "#ui/features/image-libraries/preview-plan.ts";
import { type PictureMode, PreviewBody, PreviewLoading } from "#ui/features/image-libraries/PreviewBody.tsx";
import { notFoundText } from "#ui/features/tappe/not-found-text.ts";
import { DesignAction, NEW_DESIGN_PATH } from "#ui/features/tappe/preview/DesignAction.tsx";
import { DesignNameDialog } from "#ui/features/tappe/preview/DesignNameDialog.tsx";
import type { TappeAdjust, TappeExportName, TappeOrderDesign } from "#ui/features/tappe/preview/order-design.ts";
import { OwnDesignVersion } from "#ui/features/tappe/preview/OwnDesignVersion.tsx";
import { useDesignCreation } from "#ui/features/tappe/preview/useDesignCreation.ts";
import { useStrings } from "#ui/strings/language.tsx";

// A garment without a design never loads the pattern engine, and only customising loads the builder.
const TappeSetBody = lazy(async () => ({
  default: (await import("#ui/features/tappe/preview/TappeSetBody.tsx")).TappeSetBody,
}));
/**
 * `DesignRow` and `DesignChips` come from the same module, so whichever shows first also loads the
 * code of the other.
 */
const DesignRow = lazy(async () => ({ default: (await import("#ui/features/tappe/preview/DesignRow.tsx")).DesignRow }));
const DesignChips = lazy(async () => ({
  default: (await import("#ui/features/tappe/preview/DesignRow.tsx")).DesignChips,
}));
const CustomiseView = lazy(async () => ({
  default: (await import("#ui/features/tappe/customise/CustomiseView.tsx")).CustomiseView,
}));

/**
 * `plan` and `design` arrive independently. Either may be `undefined` while the other is ready, so
 * the panel has to cope with each alone.
 */
export interface GarmentPreviewProps {
  readonly plan: PreviewPlan | undefined;
  /** Why there is no plan, when the picture layers could not be read. */
  readonly planFailure?: string | undefined;
  /** `undefined` on a business line without designs. */
  readonly design?: TappeOrderDesign | undefined;
  /** `undefined` while the screen takes no answers. */
  readonly adjust: TappeAdjust | undefined;
  /**
   * Passed on unchanged to the sheet's export bar, which falls back to a general file name without
   * it.
   */
  readonly exportName: TappeExportName | undefined;
  readonly onConfigure: () => void;
}

/**
 * Taken from the hook itself, so a value added to its result reaches the dialog and the switch
 * without a second declaration.
 */
type Preview = ReturnType<typeof usePreview>;

/** The panel beside a garment's form, and the dialog that enlarges it. */
export function GarmentPreview(props: GarmentPreviewProps) {
  const t = useStrings();
  const preview = usePreview(props);
  const { plan, planFailure, exportName, onConfigure, shownSet } = preview;
  const readFailure = props.design?.readFailure;
  // These decide whether an undrawn garment asks for a first design. A garment with `isUndrawn`,
  // no chosen set, two active sets and one tile shows the chips; once a set is chosen, or with no
  // tiles at all, it does not.
  const { isUndrawn, chosenSetId, activeSets, tiles } = props.design ?? {};
  // Without strips no design draws anything.
  const awaitsDesign = isUndrawn && !chosenSetId && Boolean(activeSets?.length && tiles?.length);
  // An ordered garment keeps its own design, whatever that is called now.
  const notFound = props.design?.source === "default" && notFoundText(t, props.design);
  // When the designs could not be read or one is still awaited, the set view leaves `PreviewBody`
  // out, so a missing design does not pass for missing pictures. In the pictures view the body
  // still shows beneath those notices.
  return (
    <>
      <div className="flex items-center justify-between ps-field pe-tight">
        <h2 className="text-xs font-label text-muted-foreground">{t.previewTitle}</h2>
        <IconAction
          icon={Maximize2}
          label={t.previewExpandAction}
          disabled={!shownSet && !plan?.parts.length}
          onClick={preview.expand}
        />
      </div>
      <div className="grid justify-center px-field empty:hidden">
        <ViewSwitch preview={preview} />
      </div>
      {/* With the form's room at its end, over which the shell's notices lie. */}
      <div ref={scrollStop} className="min-h-0 flex-1 overflow-y-auto p-field pb-40">
        <ErrorRegion error={readFailure} />
        {notFound && (
          <p role="status" className="mb-near text-xs text-warning">
            <bdi>{notFound}</bdi>
          </p>
        )}
        {awaitsDesign && props.design && <FirstDesign design={props.design} adjust={props.adjust} />}
        {shownSet && props.design && <OwnDesignVersion design={props.design} adjust={props.adjust} />}
        <Suspense fallback={<PreviewLoading />}>
          {shownSet ? (
            <TappeSetBody resolution={shownSet} exportName={exportName} />
          ) : (
            !((readFailure || awaitsDesign) && preview.chosenView === "set") && (
              <PreviewBody plan={plan} failure={planFailure} mode="fit" onConfigure={onConfigure} />
            )
          )}
        </Suspense>
      </div>
      {preview.isExpanded && <PreviewDialog preview={preview} />}
    </>
  );
}

/** Nothing tells which design a garment was ordered in that has none. */
function FirstDesign(props: ComponentProps<typeof DesignChips>) {
  const t = useStrings();
  // `Suspense` wraps the chips alone and has no fallback, so the warning stands at once while
  // their module loads.
  return (
    <div className="mb-near grid gap-near text-xs">
      <p role="status" className="text-warning">
        {t.designNotDrawn}
      </p>
      <Suspense>
        <DesignChips {...props} />
      </Suspense>
    </div>
  );
}

/**
 * The single owner of the preview's state. Its result carries the incoming props too, so the
 * components below need no other argument.
 */
function usePreview(props: GarmentPreviewProps) {
  const { plan, design, adjust } = props;
  const [isExpanded, setExpanded] = useState(false);
  // Stays `undefined` until someone picks a view, so the default can still follow the plan as it
  // arrives. Storing the default here would freeze the choice made before the plan was known.
  const [pickedView, setChosenView] = useState<"pictures" | "set">();
  // A line without picture layers has only its sheet to show.
  const hasNoLayers = plan?.parts.length === 0 && plan.gaps.length === 0;
  // A plan with no parts and no gaps starts on "set". One gap is enough to start on "pictures",
  // and so is a plan that is still `undefined`, because `undefined === 0` is false.
  const chosenView = pickedView ?? (hasNoLayers ? "set" : "pictures");
  // Records a wish, not a state: the builder also needs `editable` below. If the design stops
  // being ready the builder goes, and it returns by itself once the design is ready again.
  const [wantsToCustomise, setWantsToCustomise] = useState(false);
  // The callback turns to the set view, asks for customising and opens the dialog. It need not
  // wait for the new design's resolution, because `customised` stays `undefined` until that is
  // ready.
  const creation = useDesignCreation(design, adjust, () => {
    setChosenView("set");
    setWantsToCustomise(true);
    setExpanded(true);
  });
  // `undefined` has two causes: the pictures view is chosen, or there is no resolution yet. Code
  // that tests `shownSet` treats both as having no sheet.
  const shownSet = chosenView === "set" ? design?.resolution : undefined;
  // Bundles what `CustomiseView` needs and exists only when every part does. A resolution with the
  // status "unavailable" is still shown, but it cannot be edited. The test on `status` also
  // narrows the type of `resolution`.
  const editable =
    design && creation && adjust && shownSet?.status === "ready"
      ? { design, adjust, resolution: shownSet, userId: creation.userId }
      : undefined;
  return {
    ...props,
    isExpanded,
    chosenView,
    creation,
    /** What the set view shows; `undefined` in the pictures view. */
    shownSet,
    canCustomise: editable !== undefined,
    customised: wantsToCustomise ? editable : undefined,
    setChosenView,
    setWantsToCustomise,
    // Leaves the wish to customise alone, so the dialog normally opens in view mode.
    expand: () => setExpanded(true),
    // Both must be reset. If the wish stayed set, the next enlarging would open straight in the
    // builder. The picked view is kept, so the panel goes on showing what the dialog showed.
    collapse() {
      setExpanded(false);
      setWantsToCustomise(false);
    },
  };
}

/**
 * Offers the choice of views once a design is resolved. Before that, it offers to create the first
 * design, or renders nothing, and then the `empty:hidden` wrappers around it take no room.
 */
function ViewSwitch({ preview: { design, creation, chosenView, setChosenView } }: { readonly preview: Preview }) {
  const t = useStrings();
  if (design?.resolution) {
    // `as const` keeps the values as the literals "pictures" and "set", which is what
    // `setChosenView` accepts.
    const options = [
      { value: "pictures", label: t.tappeViewPictures },
      { value: "set", label: t.tappeViewSet },
    ] as const;
    return <Segmented label={t.tappeViewLabel} value={chosenView} options={options} onChange={setChosenView} />;
  }
  // Creating is offered only where a default design is lacking and the user may edit designs;
  // either condition alone is not enough.
  if (!design?.noDefaultSet || !design.canEditDesigns) return null;
  // While `creation` is `undefined` there is no click handler, and the action is left with the
  // fallback path alone.
  return (
    <DesignAction onClick={creation && (() => void creation.createFirstDesign())} fallbackPath={NEW_DESIGN_PATH}>
      <Plus />
      {t.designCreate}
    </DesignAction>
  );
}

function PreviewDialog({ preview }: { readonly preview: Preview }) {
  const t = useStrings();
  const { plan, planFailure, design, adjust, exportName, onConfigure, shownSet, customised } = preview;
  // The dialog is mounted only while expanded, so each opening starts again at "fit".
  const [mode, setMode] = useState<PictureMode>("fit");

  // The requested state is ignored, because this dialog is mounted open and can only ask to close.
  // What counts is where the event came from and why.
  const onOpenChange: ComponentProps<typeof Dialog>["onOpenChange"] = (_open, { reason, event }) => {
    // In the builder Escape steps back, and a drag on its canvas may end outside the dialog.
    const isInBuilder = event.target instanceof Element && event.target.closest("[data-owns-keys]") !== null;
    // In view mode any request closes the dialog. While customising, Escape pressed inside the
    // builder and a press outside the dialog are both ignored, but the close button still
    // collapses it, provided it lies outside the element that owns the keys.
    if (!customised || !(isInBuilder || reason === "outside-press")) preview.collapse();
  };

  // In view mode `hasTyped` is set to false; while customising the prop is left out, which leaves
  // the question of typed text to `Dialog` itself.
  return (
    // The sizes beside the sheet are written as they are typed. Customising has boxes that are not.
    <Dialog open {...(!customised && { hasTyped: false })} onOpenChange={onOpenChange}>
      <DialogContent
        className={cn(
          customised ? "h-[calc(100dvh-1rem)] max-h-none w-[98vw] sm:max-w-none" : "sm:max-w-[min(95vw,80rem)]",
          // A rounded clip around the builder slows its drags (see `BuilderHost`).
          customised && "overflow-visible",
        )}
      >
        <DialogHeader className="flex flex-wrap items-center gap-x-field pe-14 pt-field">
          <DialogTitle className="pe-0">{t.previewTitle}</DialogTitle>
          {!customised && <DialogDescription className="flex-1">{t.previewDialogHint}</DialogDescription>}
          {!shownSet && (
            <Button
              variant="outline"
              size="sm"
              aria-pressed={mode === "actual"}
              onClick={() => setMode(mode === "fit" ? "actual" : "fit")}
            >
              {t.previewActualSizeAction}
            </Button>
          )}
        </DialogHeader>
        <DialogControls preview={preview} />
        {customised ? (
          <Suspense fallback={<PreviewLoading>{t.customiseLoading}</PreviewLoading>}>
            <CustomiseView {...customised} />
          </Suspense>
        ) : (
          <DialogScrollBody className={cn("flex-auto", !shownSet && "max-h-[70vh]")}>
            {shownSet && design && <OwnDesignVersion design={design} adjust={adjust} />}
            <Suspense fallback={<PreviewLoading />}>
              {shownSet ? (
                <TappeSetBody isExpanded resolution={shownSet} exportName={exportName} adjust={adjust} />
              ) : (
                <PreviewBody plan={plan} failure={planFailure} mode={mode} onConfigure={onConfigure} />
              )}
            </Suspense>
          </DialogScrollBody>
        )}
      </DialogContent>
    </Dialog>
  );
}

/**
 * The row above the dialog's content. Each control depends on its own condition, and with none of
 * them the row hides itself.
 */
function DialogControls({ preview }: { readonly preview: Preview }) {
  const t = useStrings();
  const { design, adjust, creation, shownSet, canCustomise, customised, setWantsToCustomise } = preview;
  // Kept here and not in `usePreview`, so closing the enlarged preview also forgets a naming that
  // was under way.
  const [isNaming, setNaming] = useState(false);
  // `DesignRow` gets `onEdit` and `onNew` only while the design can be customised. Naming needs
  // `creation` as well, since both the proposed name and the confirmation go through it.
  return (
    <div className="flex flex-wrap items-center gap-x-field border-b px-group py-tight empty:hidden">
      <ViewSwitch preview={preview} />
      {canCustomise && (
        <Segmented
          label={t.modeLabel}
          value={customised ? "customise" : "view"}
          options={[
            { value: "view", label: t.modeView },
            { value: "customise", label: t.modeCustomise },
          ]}
          onChange={(chosen) => setWantsToCustomise(chosen === "customise")}
        />
      )}
      {shownSet && design && (
        <Suspense>
          <DesignRow
            design={design}
            adjust={adjust}
            isCustomising={customised !== undefined}
            onEdit={canCustomise ? () => setWantsToCustomise(true) : undefined}
            onNew={canCustomise ? () => setNaming(true) : undefined}
          />
        </Suspense>
      )}
      {isNaming && creation && (
        <DesignNameDialog
          title={t.customiseNewTitle}
          help={t.customiseNewHelp}
          initialName={creation.proposedName()}
          onConfirm={(name) => creation.createNamedDesign(name)}
          onClose={() => setNaming(false)}
        />
      )}
    </div>
  );
}
