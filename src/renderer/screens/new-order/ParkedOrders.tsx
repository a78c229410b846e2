/*
 * Lists the order drafts that are set aside, without the one now open, and lets the user take one
 * up again or discard it after a confirmation. A row only reports its clicks. The list holds the
 * id of the draft that waits for an answer, and a set id is what mounts the dialog. The dialog
 * runs the delete through useWrite, whose busy flag and error it shows. No row is taken out by
 * hand, because the rows come from useParkedDrafts at each render.
 */
import Pause from "lucide-react/icons/pause";
import Trash from "lucide-react/icons/trash";
import { useRef, useState } from "react";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Empty, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { useFirstFocus } from "#ui/components/focus/modal-focus.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { discardDraft } from "#ui/db/orders/drafts.ts";
import { useDraftCustomer, useParkedDrafts } from "#ui/hooks/drafts.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { ageLabel } from "#ui/screens/new-order/age-label.ts";
import { scrollToStart } from "#ui/screens/new-order/focus.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ParkedOrdersProps {
  readonly currentDraftId: string;
  readonly onRecall: (draft: OrderDraft) => void;
}

export function ParkedOrders({ currentDraftId, onRecall }: ParkedOrdersProps) {
  const t = useStrings();
  const { database } = useBoot();
  // The open order is filtered out, so it can be neither recalled nor discarded from here. If it
  // is the only draft in the list, the empty state shows.
  const drafts = useParkedDrafts().filter(({ id }) => id !== currentDraftId);
  // Undefined means that no dialog is open. The id is enough, because discardDraft takes nothing
  // else about the draft.
  const [discardingId, setDiscardingId] = useState<string>();
  return (
    <>
      {drafts.length === 0 ? (
        <Empty className="my-auto p-near">
          <EmptyHeader>
            <Pause />
            <EmptyTitle>{t.orderNoParked}</EmptyTitle>
          </EmptyHeader>
        </Empty>
      ) : (
        <ul ref={scrollToStart} aria-label={t.orderParked} className="grid scroll-my-near gap-near">
          {drafts.map((draft, at) => (
            <ParkedOrder
              key={draft.id}
              draft={draft}
              isFirst={at === 0}
              onRecall={() => onRecall(draft)}
              onDiscard={() => setDiscardingId(draft.id)}
            />
          ))}
        </ul>
      )}
      {discardingId && (
        <DiscardDialog
          discard={() => discardDraft(database, discardingId)}
          onClose={() => setDiscardingId(undefined)}
        />
      )}
    </>
  );
}

interface ParkedOrderProps {
  readonly draft: OrderDraft;
  readonly isFirst: boolean;
  readonly onRecall: () => void;
  readonly onDiscard: () => void;
}

function ParkedOrder({ draft, isFirst, onRecall, onDiscard }: ParkedOrderProps) {
  const t = useStrings();
  const customerName = useDraftCustomer(draft.customerId)?.name;
  // With || an empty label falls through to the customer's name, and an empty name to the fixed
  // text. For a draft labelled "Eid" that has a customer, "Eid" is the title and the name gets its
  // own line below; without the label the name is the title and that line is left out.
  const title = draft.label || customerName || t.orderUnlabelledDraft;
  const button = useRef<HTMLButtonElement>(null);
  // A hook cannot be called for one row only, so each row calls it and the flag says which row is
  // the first.
  useFirstFocus(button, isFirst);
  return (
    <li className="flex min-w-0 items-center gap-tight">
      <button
        ref={button}
        type="button"
        className="flex min-w-0 flex-1 items-start gap-near rounded-card border bg-card px-field py-near text-start text-xs text-muted-foreground hover:bg-accent"
        onClick={onRecall}
      >
        <span className="grid min-w-0 flex-1 *:truncate">
          <bdi className="name-fit text-sm font-label text-foreground">{title}</bdi>
          {draft.label && customerName && <bdi className="name-fit">{customerName}</bdi>}
          {draft.businessLine === "retail" ? (
            <span>
              {t.orderGoods}: <Latin>{draft.garments.length}</Latin>
            </span>
          ) : (
            <span>
              <Latin>{draft.garments.length}</Latin>{" "}
              {draft.garments.length === 1 ? t.designGarmentWord : t.orderGarmentsWord}
            </span>
          )}
        </span>
        {ageLabel(draft, t)}
      </button>
      <Button variant="ghost" size="icon" aria-label={`${t.orderDiscard}: ${title}`} onClick={onDiscard}>
        <Trash />
      </Button>
    </li>
  );
}

export function DiscardDialog({
  discard,
  onClose,
}: {
  /**
   * The caller binds the draft's id into this function, so the dialog itself does not know which
   * draft goes. It is handed to run on confirmation, not before.
   */
  readonly discard: () => Promise<void>;
  readonly onClose: () => void;
}) {
  const t = useStrings();
  const { isBusy, error, run } = useWrite("orders");
  return (
    <ConfirmDialog
      title={t.orderDiscardTitle}
      body={t.orderDiscardConfirm}
      action={t.orderDiscard}
      variant="destructive"
      isBusy={isBusy}
      error={error}
      onConfirm={() => run("a draft could not be discarded", discard)}
      onClose={onClose}
    />
  );
}
