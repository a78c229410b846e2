import Undo2 from "lucide-react/icons/undo-2";
import { Button } from "#ui/components/Button.tsx";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { OldTickets } from "#ui/features/printing/OldTickets.tsx";
import { DoneNotice, NoticeArea } from "#ui/features/workshop/lane-pieces.tsx";
import type { GarmentActions } from "#ui/screens/garments/useGarmentActions.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function GarmentNotices({ actions }: { readonly actions: GarmentActions }) {
  const t = useStrings();
  const { sent, pulled, gaveTo } = actions.notices;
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
      {gaveTo !== undefined && (
        <DoneNotice onDismiss={() => notify({ gaveTo: undefined })}>
          {t.garmentsGaveConfirmation} <bdi className="font-title">{gaveTo}</bdi>
        </DoneNotice>
      )}
      <OldTickets />
    </NoticeArea>
  );
}
