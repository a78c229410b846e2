import { useId } from "react";
import { resolveRouting, routingKeyFor } from "#shared/printing/printer-routing.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Label } from "#ui/components/Label.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Section } from "#ui/components/Section.tsx";
import { Switch } from "#ui/components/Switch.tsx";
import { FailureNotice, WarningNotice } from "#ui/screens/settings/Rows.tsx";
import {
  type PrinterSettingsModel,
  type RoutingTarget,
  usePrinterSettings,
} from "#ui/screens/settings/usePrinterSettings.ts";
import { fill } from "#ui/strings/fill.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

const DOCUMENT_LABELS = {
  customer_receipt: "settingsDocumentCustomerReceipt",
  designer_ticket: "settingsDocumentDesignerTicket",
  product_tag: "settingsDocumentProductTag",
} as const;

export function PrintersCard() {
  const t = useStrings();
  const settings = usePrinterSettings();
  const { printers, isHalted, hasFailed, setHalted } = settings;
  const haltId = useId();
  const hintId = useId();
  return (
    <Section title={t.settingsPrintingTitle} intro={t.settingsPrintingIntro}>
      {hasFailed && <FailureNotice ref={printers && reveal}>{t.settingsLoadFailed}</FailureNotice>}
      <div className="relative grid grid-cols-[auto_1fr] items-center gap-x-field gap-y-tight">
        <Switch
          id={haltId}
          aria-describedby={hintId}
          checked={isHalted}
          onCheckedChange={(next) => void setHalted(next)}
        />
        <Label htmlFor={haltId}>{t.settingsPrintingHaltLabel}</Label>
        <p id={hintId} className="col-start-2 text-xs text-muted-foreground">
          {t.settingsPrintingHaltHint}
        </p>
      </div>
      {isHalted && <WarningNotice>{t.settingsPrintingHaltActive}</WarningNotice>}
      <p className="text-muted-foreground">{t.settingsPrintingPaper}</p>
      <Targets {...settings} />
    </Section>
  );
}

/** The select whose change failed may be a screen below the notice. */
const reveal = (notice: HTMLElement | null) => notice?.scrollIntoView({ block: "nearest" });

function Targets(settings: PrinterSettingsModel) {
  const t = useStrings();
  const { targets, printers, hasFailed } = settings;
  if (!printers && !hasFailed) return <p className="late text-muted-foreground">{t.loading}</p>;
  if (printers?.length === 0) return <p className="text-warning">{t.settingsPrinterNone}</p>;
  return (
    <>
      {printers && (
        <p>
          <Latin>{formatNumber(printers.length)}</Latin> {t.settingsPrinterCount}
        </p>
      )}
      <ul className="grid grid-cols-1 gap-x-12 gap-y-field lg:grid-cols-2">
        {targets.map((target) => (
          <TargetRow key={routingKeyFor(target.documentType, target.businessLine)} target={target} {...settings} />
        ))}
      </ul>
    </>
  );
}

function TargetRow({
  target,
  printers,
  routing,
  choosePrinter,
}: PrinterSettingsModel & { readonly target: RoutingTarget }) {
  const t = useStrings();
  const documentLabel = t[DOCUMENT_LABELS[target.documentType]];
  const lineLabel = target.businessLine && businessLineLabel(target.businessLine, t);
  const chosen = resolveRouting(routing, target.documentType, target.businessLine) ?? "";
  const options = (printers ?? []).map(({ name, displayName }) => ({ value: name, label: displayName }));
  // Papers still go to a stored printer that has been removed, so the select must not show the default instead.
  const isUnlisted = chosen !== "" && !options.some(({ value }) => value === chosen);
  const unlisted = { value: chosen, label: printers ? fill(t.settingsPrinterMissing, { name: chosen }) : chosen };
  return (
    <li className="grid min-h-10 grid-cols-[8rem_minmax(0,1fr)] items-center gap-near">
      <div>
        <p className="font-label">{documentLabel}</p>
        {lineLabel && <p className="text-xs text-muted-foreground">{lineLabel}</p>}
      </div>
      <FormSelect
        aria-label={lineLabel ? `${documentLabel} — ${lineLabel}` : documentLabel}
        placeholder={t.settingsPrinterSystemDefault}
        options={isUnlisted ? [...options, unlisted] : options}
        value={chosen}
        invalid={isUnlisted && printers !== undefined}
        onValueChange={(name) => void choosePrinter(target, name)}
      />
    </li>
  );
}
