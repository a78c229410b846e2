import Undo2 from "lucide-react/icons/undo-2";
import { Button } from "#ui/components/Button.tsx";
import { DoneNotice } from "#ui/components/DoneNotice.tsx";
import { NoticeArea } from "#ui/components/Screen.tsx";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { OldTickets } from "#ui/features/printing/OldTickets.tsx";
import type { GarmentActions } from "#ui/screens/garments/useGarmentActions.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function GarmentNotices({ actions }: { readonly actions: GarmentActions }) {
  const t = useStrings();
  const { sent, pulled, gave } = actions.notices;
  const { notify, undoSend } = actions.ofRows;
  return (
    <NoticeArea>
      {sent && (
        <DoneNotice
          onDismiss={() => notify({ sent: undefined })}
          actions={
            <Button variant="outline" size="sm" disabled={actions.isPulling} onClick={() => void undoSend(sent)}>
              <Undo2 className="mirrored" />
              {t.garmentsUndoSend}
            </Button>
          }
        >
          {t.garmentsSentConfirmation} <OrderNumber order={sent.order} garment={sent.garment} className="font-title" />
        </DoneNotice>
      )}
      {pulled && (
        <DoneNotice onDismiss={() => notify({ pulled: undefined })}>
          {t.garmentsPulledConfirmation}{" "}
          <OrderNumber order={pulled.order} garment={pulled.garment} className="font-title" />
        </DoneNotice>
      )}
      {gave && (
        <DoneNotice isUnchanged={gave.rows.length === 0} onDismiss={() => notify({ gave: undefined })}>
          {gave.rows.length > 0 && t.garmentsGaveConfirmation} <bdi className="font-title">{gave.artisanName}</bdi>
          {gave.skipped > 0 && <p className="text-xs text-muted-foreground">{t.designAlreadyTheirs}</p>}
        </DoneNotice>
      )}
      <OldTickets />
    </NoticeArea>
  );
}
