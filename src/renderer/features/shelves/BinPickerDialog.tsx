import Check from "lucide-react/icons/check";
import LayoutGrid from "lucide-react/icons/layout-grid";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useEffect, useId, useRef } from "react";
import { type BinCell, hasShelfSpace } from "#shared/business/workshop/rack.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { sumMoney } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { moveThroughGrid } from "#ui/components/grid-keys.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { StepDialog } from "#ui/components/StepDialog.tsx";
import type { CompletionPreview } from "#ui/db/workshop/finish-step.ts";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import {
  type BinPickerInputs,
  type BinPickerModel,
  type BinPickerTarget,
  useBinPicker,
} from "#ui/features/shelves/useBinPicker.ts";
import { GarmentAndCustomer, TimesPieces } from "#ui/features/workshop/GarmentName.tsx";
import { PieceCountText } from "#ui/features/workshop/lane-pieces.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { garmentStateLabel } from "#ui/strings/statuses.ts";
import { summariseGarment } from "#ui/utils/garment-description.ts";

interface BinPickerDialogProps extends BinPickerInputs {
  readonly brand: Brand | undefined;
  readonly onClose: () => void;
}

/** Puts garments of one order into bins. Render it to open it; other garments make it start afresh. */
export const BinPickerDialog = (props: BinPickerDialogProps) => (
  <BinPicker key={props.target.rows.map(({ garment }) => garment.id).join(",")} {...props} />
);

const WORDING = {
  shelve: { title: "shelvesShelveTitle", confirm: "shelvesShelve" },
  move: { title: "shelvesMoveTitle", confirm: "shelvesMove" },
  complete: { title: "shelvesCompleteTitle", confirm: "shelvesComplete" },
} as const;

const REASONS = {
  with_order: "shelvesSuggestionWithOrder",
  emptiest: "shelvesSuggestionEmptiest",
  all_full: "shelvesSuggestionAllFull",
} as const;

function BinPicker(props: BinPickerDialogProps) {
  const { target, rack, brand, onClose } = props;
  const t = useStrings();
  const model = useBinPicker(props);
  const confirmButton = useRef<HTMLButtonElement>(null);
  const unpricedId = useId();
  const wording = WORDING[model.mode];
  return (
    <StepDialog
      isWide
      title={t[wording.title]}
      description={<Subject rows={target.rows} />}
      isBusy={model.isSaving}
      error={model.error}
      onClose={onClose}
      // Enter takes the suggestion.
      initialFocus={confirmButton}
      buttons={
        <>
          <Button variant="outline" disabled={model.isSaving} onClick={() => onClose()}>
            {t.cancel}
          </Button>
          <Button
            ref={confirmButton}
            focusableWhenDisabled
            disabled={!model.canConfirm}
            aria-describedby={model.isUnpriced ? unpricedId : undefined}
            onClick={() => model.confirm()}
          >
            {model.isSaving ? t.shelvesSaving : t[wording.confirm]}
          </Button>
        </>
      }
    >
      {rack.bins.length === 0 ? (
        <EmptyNotice icon={LayoutGrid} title={t.shelvesNoBins} hint={t.shelvesNoBinsHint} />
      ) : (
        <>
          {target.rows.length > 1 ? <Plan model={model} brand={brand} /> : <OnlyArtisan model={model} />}
          <Suggestion model={model} />
          <Tiles model={model} bins={rack.bins} />
          <Warnings model={model} unpricedId={unpricedId} />
        </>
      )}
    </StepDialog>
  );
}

interface ModelProps {
  readonly model: BinPickerModel;
}

function Subject({ rows }: Pick<BinPickerTarget, "rows">) {
  const [first] = rows;
  if (!first) return null;
  if (rows.length === 1) return <GarmentAndCustomer {...first} />;
  return (
    <>
      <OrderNumber order={first.order} /> · <bdi>{first.order.customerName}</bdi> · <PieceCountText rows={rows} />
    </>
  );
}

function OnlyArtisan({ model: { previews } }: ModelProps) {
  const [preview] = previews?.values() ?? [];
  return (
    preview && (
      <p className="rounded-control bg-muted px-field py-near">
        <Earning preview={preview} />
      </p>
    )
  );
}

function Earning({ preview: { designerName, commission } }: { readonly preview: CompletionPreview }) {
  const t = useStrings();
  return (
    <>
      <bdi className="font-title">{designerName}</bdi>
      {commission && (
        <>
          {` ${t.shelvesCompleteEarns} `}
          <MoneyText money={commission} />
        </>
      )}
    </>
  );
}

const PRESSABLE =
  "min-h-target rounded-control border border-input bg-card hover:bg-accent aria-pressed:border-primary aria-pressed:bg-selected aria-pressed:inset-ring aria-pressed:inset-ring-primary";

function Plan({ model, brand }: ModelProps & Pick<BinPickerDialogProps, "brand">) {
  const t = useStrings();
  const commissions = [...(model.previews?.values() ?? [])].flatMap(({ commission }) => commission ?? []);
  const total = brand && sumMoney(commissions, brand.currencyCode);
  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-tight">
      <legend className="mb-tight text-xs text-muted-foreground">{t.shelvesPlanLegend}</legend>
      {model.placements.map(({ row, garmentId, cell, isWritten }) => {
        const preview = model.previews?.get(garmentId);
        return (
          <button
            key={garmentId}
            type="button"
            aria-pressed={garmentId === model.active?.garmentId}
            disabled={isWritten}
            onClick={() => model.activate(garmentId)}
            className={cn(PRESSABLE, "flex items-center gap-near px-field text-start disabled:opacity-48")}
          >
            <OrderNumber {...row} />
            <TimesPieces {...row} />
            <span className="min-w-0 flex-1">
              {garmentStateLabel(row.garment, t)}
              {preview && " · "}
              {preview && <Earning preview={preview} />}
              <bdi className="block truncate text-xs text-muted-foreground">{summariseGarment(row.garment)}</bdi>
            </span>
            {isWritten && <Check className="size-4 text-success" />}
            <Latin className="font-mono font-title">{cell?.label ?? "…"}</Latin>
          </button>
        );
      })}
      {total && total.amount > 0 && (
        <p className="text-end">
          {t.designTotalCommission} <MoneyText money={total} />
        </p>
      )}
    </fieldset>
  );
}

/** Keeps its line, so that the tiles stay where they are when one is pressed. */
function Suggestion({ model: { active } }: ModelProps) {
  const t = useStrings();
  return (
    <p className="min-h-7">
      {active?.suggestion && !active.isOverridden && (
        <>
          <Latin className="font-mono text-xl leading-7 font-title">{active.suggestion.cell.label}</Latin> —{" "}
          {t[REASONS[active.suggestion.reason]]}
        </>
      )}
    </p>
  );
}

function Tiles({ model, bins }: ModelProps & { readonly bins: readonly BinCell[] }) {
  const { active } = model;
  const t = useStrings();
  const grid = useRef<HTMLDivElement>(null);
  const pressed = active?.cell;
  const pressedId = pressed?.shelf.id;
  useEffect(() => {
    if (pressedId) grid.current?.querySelector("[aria-pressed=true]")?.scrollIntoView({ block: "nearest" });
  }, [pressedId]);
  return (
    <div
      ref={grid}
      role="group"
      aria-label={t.shelvesChooseBin}
      onKeyDown={moveThroughGrid}
      className="-m-1.5 grid min-h-32 shrink! scroll-p-3 grid-cols-[repeat(auto-fill,minmax(4.75rem,1fr))] content-start gap-1.5 overflow-y-auto p-1.5 pt-3.5"
    >
      {bins.map((bin) => (
        <button
          key={bin.shelf.id}
          type="button"
          aria-pressed={bin === pressed}
          tabIndex={bin === (pressed ?? bins[0]) ? 0 : -1}
          onClick={() => model.choose(bin.shelf.id)}
          className={cn(
            PRESSABLE,
            "relative flex h-13 flex-col items-center justify-center leading-tight",
            bin.occupancy === 0 && "not-aria-pressed:border-dashed",
            !hasShelfSpace(bin.capacity, bin.occupancy) && "border-transparent bg-muted text-muted-foreground",
          )}
        >
          <Latin className="font-mono font-title">{bin.label}</Latin>
          <span className="text-xs text-muted-foreground">
            {fill(t.countOf, { n: bin.occupancy, total: bin.capacity })}
          </span>
          {bin.shelf.id === active?.suggestion?.cell.shelf.id && (
            <Badge className="absolute -top-3.5 h-4.5 px-1.5 leading-none">{t.shelvesSuggested}</Badge>
          )}
        </button>
      ))}
    </div>
  );
}

function Warnings({ model: { overfilled, isUnpriced }, unpricedId }: ModelProps & { readonly unpricedId: string }) {
  const t = useStrings();
  return (
    <>
      {overfilled.length > 0 && (
        <Alert variant="warning" role="status">
          <TriangleAlert />
          <p>
            {t.shelvesOverCapacityWarning} <Latin className="font-mono font-title">{overfilled.join(" · ")}</Latin>
          </p>
        </Alert>
      )}
      {isUnpriced && (
        <Alert variant="warning" id={unpricedId}>
          <TriangleAlert />
          {t.designFinishStepUnpriced}
        </Alert>
      )}
    </>
  );
}
