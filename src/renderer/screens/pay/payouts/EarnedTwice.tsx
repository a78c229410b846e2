/*
 * Warns about assignments that are counted twice and offers a way to settle each. One stream
 * brings the cases, a second looks up the garments they concern, and each case becomes a list with
 * a line per assignment. The lines and the dialogs share one writes object, so a button on a line
 * opens a dialog further down, and a save in progress disables the buttons on each line.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { spellSubjects$ } from "#ui/db/pay/artisan-work.ts";
import { earnedTwice$ } from "#ui/db/pay/earned-twice.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { ArtisanDialogs } from "#ui/screens/pay/artisan/ArtisanDialogs.tsx";
import {
  type ArtisanWrites,
  type CorrectionTarget,
  useArtisanWrites,
} from "#ui/screens/pay/artisan/useArtisanWrites.ts";
import { Amount, garmentNumberOf, Problem } from "#ui/screens/pay/pieces.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface EarnedTwiceProps {
  readonly desk: PayDesk;
  readonly onDone: (message?: string) => void;
}

/** Work that is in the balances twice, shown before anybody is paid. */
export function EarnedTwice({ desk, onDone }: EarnedTwiceProps) {
  const t = useStrings();
  const { brandId, storeId, currencyCode } = desk.context;
  const writes = useArtisanWrites(desk.context, onDone);
  const found = useStream(earnedTwice$, { brandId, storeId });
  // Takes the garment of the first spell in each case, so its twins find their subject as long as
  // they carry the same orderDetailId. An empty case adds nothing.
  const garmentIds = found?.cases.flatMap(([spell]) => spell?.orderDetailId ?? []) ?? [];
  // With no garments to look up, the stream is given false instead of a query.
  const subjects = useStream(spellSubjects$, garmentIds.length > 0 && { brandId, storeId, garmentIds });
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (!found) return null;

  const { error } = writes.dialogProps;
  // The dialogs stand outside the warning, so one that is open isn't removed when the last case
  // disappears. An error is printed here only while no dialog is open.
  return (
    <>
      {found.cases.length > 0 && (
        <Alert variant="warning">
          <TriangleAlert />
          <p className="font-title">{t.payTwiceTitle}</p>
          <p>{t.payTwiceHelp}</p>
          <div className="mt-near grid gap-field">
            {found.cases.map((spells) => (
              <ul key={spells[0]?.id} className="grid gap-tight">
                {spells.map((spell) => (
                  <SpellLine
                    key={spell.id}
                    {...{ spell, desk, writes }}
                    twin={spells.find((other) => other !== spell)}
                    subject={subjects?.get(spell.orderDetailId)}
                  />
                ))}
              </ul>
            ))}
          </div>
        </Alert>
      )}
      {error && !writes.dialog && <Problem text={error} />}
      <ArtisanDialogs writes={writes} correctionsOf={found.correctionsOf} currencyCode={currencyCode} />
    </>
  );
}

interface SpellLineProps {
  readonly spell: DesignerAssignment;
  /**
   * The first other spell of the same case. In a case of a, b and c, the twin of a is b, and the
   * twin of both b and c is a. A spell that stands alone has none and gets no buttons.
   */
  readonly twin: DesignerAssignment | undefined;
  readonly subject: CorrectionTarget["subject"];
  readonly desk: PayDesk;
  readonly writes: ArtisanWrites;
}

function SpellLine({ spell, twin, subject, desk: { brand, zone }, writes }: SpellLineProps) {
  const t = useStrings();
  // Without this right the line is still shown, but only to read.
  const mayCorrect = useSession().can("designer_pay.correct");
  const name = spell.designerName;
  // One set of props for both buttons, so neither can be pressed while the other's write is being
  // saved.
  const button = { variant: "outline", size: "xs", disabled: writes.dialogProps.saving } as const;
  // The day shown is when the work ended, or when it was assigned if it has no end yet. Deducting
  // opens a dialog with the twin as redo, while keeping calls confirmKeep directly with both
  // spells.
  return (
    <li className="flex flex-wrap items-center gap-near">
      <span className="flex-1">
        <Latin className="font-mono">{garmentNumberOf(subject)}</Latin> · <bdi>{name}</bdi> ·{" "}
        <Latin>{dayIn(brand, zone, spell.endedAt ?? spell.assignedAt)}</Latin> ·{" "}
        <Amount money={spell.commissionAmount} />
      </span>
      {mayCorrect && twin && (
        <>
          <Button {...button} onClick={() => writes.open({ kind: "correct", target: { spell, subject, redo: twin } })}>
            {fill(t.faultActionDeduct, { name })}
          </Button>
          <Button {...button} onClick={() => void writes.confirmKeep(spell, twin)}>
            {fill(t.faultActionKeep, { name })}
          </Button>
        </>
      )}
    </li>
  );
}
