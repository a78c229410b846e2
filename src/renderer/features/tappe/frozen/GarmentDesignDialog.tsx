/*
 * Shows one frozen version of a garment's design at a time, with a list to switch versions and a
 * bar to export the sheet. The chosen revision selects a version, `draw` turns its stored data
 * into a drawing and an SVG blob, and the picture made from that blob fills the stage. The same
 * drawing feeds the export bar, so the screen and the files come from one result. While a version
 * is waiting to be drawn the dialog says so, and if drawing gives nothing it shows the unavailable
 * text and no export bar.
 */
import { useDeferredValue, useId, useMemo, useState } from "react";
import { log } from "#bridge/page/client.ts";
import { drawSnapshot } from "#pattern/design/draw.ts";
import { frozenEngineTile } from "#pattern/design/engine-tiles.ts";
import { answeredCodes } from "#pattern/design/printed-codes.ts";
import { snapshotFromGarmentDesign } from "#pattern/design/snapshot.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { GarmentDesign } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { Badge } from "#ui/components/Badge.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { RadioGroup, RadioGroupItem } from "#ui/components/RadioGroup.tsx";
import { usePictureUrl } from "#ui/features/tappe/sheet/sheet-picture.ts";
import { SheetExportBar } from "#ui/features/tappe/sheet/SheetExportBar.tsx";
import { ZoomStage } from "#ui/features/tappe/sheet/ZoomStage.tsx";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface GarmentDesignDialogProps {
  /** Newest first. */
  readonly versions: readonly GarmentDesign[];
  /**
   * Completes the order number: device T3, order 46 and detail 1 read `T3-0046-1`.
   */
  readonly garment: Pick<OrderDetail, "detailNumber">;
  readonly order: Pick<Order, "deviceCode" | "orderNumber" | "customerName">;
  /**
   * Without a brand there is no calendar to format dates in, so the version list shows the stored
   * `createdAt` text as it is.
   */
  readonly brand: Brand | undefined;
  readonly zone: TradingZone | undefined;
  readonly onClose: () => void;
}

/** Shows the designs frozen with a garment, using only their stored data. Render it to open it. */
export function GarmentDesignDialog(props: GarmentDesignDialogProps) {
  const t = useStrings();
  const { versions, garment, order, onClose } = props;
  const [chosenRevision, setChosenRevision] = useState<number>();
  const [newest] = versions;
  // Nothing is chosen at first, so the newest version is shown, and it stays the newest if
  // `versions` gains an entry. A chosen revision that is no longer in the list also falls back to
  // the newest.
  const version = versions.find(({ designRevision }) => designRevision === chosenRevision) ?? newest;
  // Drawing can take half a second, so the dialog first shows that it is at work.
  const isWaiting = useDeferredValue(version?.id, "") !== version?.id;
  // Gives `undefined` while waiting, so the sheet of the version shown before is dropped at once
  // and cannot appear under the new revision number. The memo keeps other renders from drawing the
  // same version again.
  const drawn = useMemo(() => (version && !isWaiting ? draw(version) : undefined), [version, isWaiting]);
  const picture = usePictureUrl(drawn);
  // Stands after the hooks, because React needs the same hooks to run in each render. An empty
  // list shows no dialog.
  if (!newest || !version) return null;

  const { deviceCode, orderNumber, customerName } = order;
  const garmentNumber = formatOrderNumber({ deviceCode, orderNumber, detailNumber: garment.detailNumber });
  const revision = version.designRevision;
  // The dialog is open for as long as it is rendered, so `onClose` must make the caller stop
  // rendering it. The status text has two meanings: with a drawing whose picture is not there yet,
  // or while waiting, it reads as drawing; with neither, the design is unavailable.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-6xl">
        <DialogHeader>
          <DialogTitle>
            <bdi>{fillNodes(t.gdTitle, { garment: <Latin>{garmentNumber}</Latin> })}</bdi>
          </DialogTitle>
          <DialogDescription>
            <bdi>{t.gdDescription}</bdi>
          </DialogDescription>
        </DialogHeader>
        <DialogScrollBody className="grid flex-auto grid-cols-[minmax(0,1fr)_19rem] gap-group">
          {picture ? (
            <div className="grid content-start gap-tight">
              <ZoomStage picture={picture} focus={{ key: picture.url }} alt={t.gdSheetAlt} height="58vh" />
              <p className="text-xs text-muted-foreground">
                {fill(t.gdSheetCaption, {
                  // One value, so that the width comes first in every language, as in the builder.
                  size: `${Math.round(picture.width)} × ${Math.round(picture.height)}`,
                  n: revision,
                  total: newest.designRevision,
                })}
              </p>
            </div>
          ) : (
            <p role="status" className="grid min-h-[66vh] place-items-center text-muted-foreground">
              <bdi>{drawn || isWaiting ? t.gdDrawing : t.gdUnavailable}</bdi>
            </p>
          )}
          <div className="grid content-start gap-near">
            <Versions {...props} revision={revision} onChoose={setChosenRevision} />
            <Note>{t.gdFrozenNote}</Note>
            <h3 className="mt-near font-title">{t.gdExportHeading}</h3>
            {drawn && (
              <SheetExportBar
                sheet={{
                  drawing: drawn.drawing,
                  fileBase: `${garmentNumber}-v${revision}`,
                  orderNo: formatOrderNumber({ deviceCode, orderNumber }),
                  // The version's own date, so that the file is the same whenever it is exported.
                  madeAt: version.createdAt,
                }}
                paper={{
                  ...(customerName && { customerName }),
                  garmentNumber,
                  codes: answeredCodes(drawn.drawing, version.codes),
                }}
              />
            )}
            <Note>{t.gdOfflineNote}</Note>
          </div>
        </DialogScrollBody>
      </DialogContent>
    </Dialog>
  );
}

/** Isolated, because an Urdu page shows these texts in English. */
const Note = ({ children }: { readonly children: string }) => (
  <p className="text-xs text-muted-foreground">
    <bdi>{children}</bdi>
  </p>
);

interface VersionsProps extends GarmentDesignDialogProps {
  /**
   * The revision on show, which is the newest one until the user chooses. It is not the raw
   * choice, so a radio is marked from the start.
   */
  readonly revision: number;
  readonly onChoose: (revision: number) => void;
}

/**
 * Lists the versions as radios whose value is the revision number. The chosen value is turned back
 * into a number before it is reported, since the dialog finds the version by strict equality. The
 * badge for the latest goes to the first entry, which relies on `versions` being newest first.
 */
function Versions({ versions, brand, zone, revision, onChoose }: VersionsProps) {
  const t = useStrings();
  const headingId = useId();
  return (
    <>
      <h3 id={headingId} className="font-title">
        {t.gdVersionHeading}
      </h3>
      <RadioGroup aria-labelledby={headingId} value={revision} onValueChange={(chosen) => onChoose(Number(chosen))}>
        {versions.map(({ id, designRevision, cause, createdAt, createdByName }, at) => (
          <label
            key={id}
            className="flex min-h-target items-center gap-field rounded-card border px-field py-tight has-data-checked:border-primary has-data-checked:bg-secondary"
          >
            <RadioGroupItem value={designRevision} />
            <span className="grid">
              <span className="flex items-center gap-near font-label">
                {fill(t.gdVersionName, { n: designRevision })}
                {at === 0 && <Badge variant="info">{t.gdLatest}</Badge>}
              </span>
              <span className="text-xs text-muted-foreground">
                <bdi>
                  {fill(t.gdVersionLine, {
                    cause: cause === "order" ? t.gdCauseOrder : t.gdCauseAmend,
                    date: brand ? dayIn(brand, zone, createdAt) : createdAt,
                    name: createdByName,
                  })}
                </bdi>
              </span>
            </span>
          </label>
        ))}
      </RadioGroup>
    </>
  );
}

/** Returns `undefined` for a design that this till cannot draw. */
function draw(version: GarmentDesign) {
  // Covers rebuilding the snapshot, drawing it and writing the SVG. Stored data can be years old,
  // and an error thrown during render would take down the dialog and not just the sheet.
  try {
    const snapshot = snapshotFromGarmentDesign(version);
    const outcome = drawSnapshot(snapshot);
    // An outcome that is not ready looks the same to the user as a thrown error, but only the
    // error is logged.
    if (outcome.status !== "ready") return undefined;
    const { built, sheet } = outcome;
    // The tiles come from the snapshot and not from the till's current tiles, so later edits to a
    // tile leave this drawing as it was. `blob` holds the SVG for the picture, and `width` and
    // `height` are the sheet's own size, which the caption rounds.
    return {
      drawing: { built, state: snapshot.state, library: { tiles: snapshot.tiles.map(frozenEngineTile) } },
      blob: new Blob([exportSvg(sheet)], { type: "image/svg+xml" }),
      width: sheet.width,
      height: sheet.height,
    };
  } catch (error) {
    log.warn("tappe", "a garment design could not be drawn", { reason: shortReason(error) });
    return undefined;
  }
}
