/*
 * Asks for a last confirmation of a visit's money and then stays open to show how the sending
 * went. The phase of the confirmation drives it: ask allows the refund to be divided among several
 * payments, saving locks the dialog, dropped offers another try, and refused offers a reload if
 * the refusal calls for one. SplitEditor writes amounts into the cart's visit money, and its
 * refused entries come back through the shared refusals object to block the button. Figures come
 * from the confirmation's body once there is one, otherwise from the cart.
 */
import { AlertDialog } from "@base-ui/react/alert-dialog";
import type { FormEvent } from "react";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import { money, sumMoney } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogCancel,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { type MoneyRefusals, useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { MoneyRow } from "#ui/db/returns/return-body.ts";
import { MoneyRows } from "#ui/screens/returns/MoneyPanel.tsx";
import { Notice } from "#ui/screens/returns/pieces.tsx";
import { SendingState } from "#ui/screens/returns/SendingState.tsx";
import { SentBefore } from "#ui/screens/returns/SentBefore.tsx";
import type { Cart } from "#ui/screens/returns/useReturnCart.ts";
import type { VisitMoney } from "#ui/screens/returns/useVisitMoney.ts";
import type { Confirmation } from "#ui/screens/returns/useVisitRecording.ts";
import { fill } from "#ui/strings/fill.ts";
import { paymentMethodLabel, pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatAmount } from "#ui/utils/amounts.ts";

interface RecordDialogProps {
  readonly cart: Cart;
  readonly confirmation: Confirmation;
  readonly brand: Brand;
  readonly onReload: () => void;
}

/** Confirms the money, and then waits for head office. */
export function RecordDialog({ cart, confirmation, brand: { currencyCode }, onReload }: RecordDialogProps) {
  const t = useStrings();
  const refusals = useMoneyRefusals();
  const { phase, body, refusal } = confirmation;
  const { order, payments } = cart.view;
  // Once the visit is sent, replication may bring it back and change the cart's figures.
  const rows = body?.payments ?? cart.money.rows;
  const isSaving = phase === "saving";
  // With a single payment there is nothing to divide, so the plain rows are shown. They also
  // replace the editor once the ask phase is over.
  const isEditing = phase === "ask" && cart.money.split.length > 1;
  // Saving blocks a second record call. In the ask phase an open problem or a refused amount
  // blocks as well; after dropped or refused neither counts, so trying again or reloading stays
  // possible.
  const isBlocked = isSaving || (phase === "ask" && (cart.problem !== undefined || refusals.anyRefused));
  // The button's words for each phase. If a refusal doesn't call for a reload, its entry isn't
  // truthy and the button is left out, with closing as the way on.
  const actions = {
    ask: t.retRecordPrint,
    saving: t.retRecordPrint,
    dropped: t.retTryAgain,
    refused: refusal?.reload && t.retReload,
  };

  function submit(event: FormEvent) {
    event.preventDefault();
    // The refused case has to branch off first: the same submit button then asks for a fresh cart
    // and must not record again.
    if (phase === "refused") onReload();
    else if (!isBlocked) void cart.record();
  }

  // Held open as long as it is mounted; it goes away when the cart drops its confirmation.
  // Requests to close are ignored while saving, so the answer still finds the dialog.
  return (
    <AlertDialog.Root open onOpenChange={() => !isSaving && cart.dismissConfirm()}>
      <DialogContent className="sm:max-w-120" showCloseButton={false}>
        <form noValidate className="contents" onSubmit={submit}>
          <DialogHeader>
            <DialogTitle>{titleOf(rows, isEditing ? cart.money.refund : undefined, currencyCode, t)}</DialogTitle>
            <DialogDescription>
              <Latin>{formatOrderNumber(order)}</Latin> · <bdi>{order.customerName}</bdi>
            </DialogDescription>
          </DialogHeader>
          <DialogScrollBody className="grid grid-cols-1 content-start gap-group">
            {isEditing && <SplitEditor visitMoney={cart.money} refusals={refusals} currencyCode={currencyCode} />}
            {!isEditing && rows.length > 0 && <MoneyRows rows={rows} payments={payments} />}
            {!isEditing && rows.length === 0 && (
              <Rows>
                <Row label={t.retKickerEven} value={<MoneyText money={money(0, currencyCode)} />} />
              </Rows>
            )}
          </DialogScrollBody>
          <DialogNotices>
            {/* One place for both, so that the last digit moves no button. */}
            <div className="grid min-h-17.5 content-start gap-tight">
              {phase === "ask" && cart.problem ? (
                <Notice>{cart.problem}</Notice>
              ) : (
                <>
                  {rows.some(({ type, method }) => type === "refund" && method === "cash") && <p>{t.retConfirmCash}</p>}
                  <p className="text-muted-foreground">{t.retConfirmIrrev}</p>
                </>
              )}
            </div>
            {phase === "ask" && cart.unanswered && (
              <SentBefore
                pieces={cart.unanswered.lines.map((line) => {
                  // The line may no longer be among the returnable ones; it is then still passed
                  // on, without a name.
                  const piece = cart.returnable.find(({ orderDetailId }) => orderDetailId === line.orderDetailId);
                  return { ...line, label: piece ? pieceLabel(piece) : "" };
                })}
              />
            )}
            <SendingState isSaving={isSaving} isDropped={phase === "dropped"} refusal={refusal?.message} />
          </DialogNotices>
          <DialogFooter>
            <DialogCancel disabled={isSaving}>{phase === "refused" ? t.retClose : t.urCancel}</DialogCancel>
            {actions[phase] && (
              <Button type="submit" disabled={isBlocked}>
                {actions[phase]}
              </Button>
            )}
          </DialogFooter>
        </form>
      </DialogContent>
    </AlertDialog.Root>
  );
}

/** While its split is being edited, the rows need not add up to `refundDue`. */
function titleOf(rows: readonly MoneyRow[], refundDue: number | undefined, currencyCode: CurrencyCode, t: Strings) {
  const amounts = rows.map(({ amount }) => amount);
  // While editing, the amount due is used in place of the sum: with 5000 due and 3000 and 1000
  // entered, the title keeps saying 5000. A due amount of 0 also counts, as ?? passes over
  // undefined and not over 0.
  const total = refundDue ?? sumMoney(amounts, currencyCode).amount;
  if (total === 0) return t.retConfirmEven;
  const amt = formatAmount(total, currencyCode);
  // The first row speaks for them all, so refunds and payments must not be mixed in one list.
  // Without rows the wording is that of a refund.
  return fill(rows[0]?.type === "payment" ? t.retConfirmCollect : t.retConfirmRefund, { amt });
}

interface SplitEditorProps {
  readonly visitMoney: VisitMoney;
  readonly refusals: MoneyRefusals;
  readonly currencyCode: CurrencyCode;
}

/**
 * There is one fits flag for the whole split, so all its fields turn invalid together. An amount
 * of 0 is shown as an empty field, and an emptied field is stored as 0.
 */
function SplitEditor({ visitMoney: { split, fits, setSplitTake }, refusals, currencyCode }: SplitEditorProps) {
  const t = useStrings();
  return (
    <div className="grid gap-near">
      <h3 className="font-label">{t.retToOriginal}</h3>
      {split.map(({ paymentId, method, receiptNumber, take }) => {
        // A plain string, because it also becomes the input's label; the isolation keeps the
        // receipt number in order inside right-to-left text.
        const receipt = `${paymentMethodLabel(method, t)} ${isolateForDisplay(receiptNumber)}`;
        const label = fill(t.retSplitAmount, { receipt });
        return (
          <Field key={paymentId} label={label}>
            <MoneyInput
              label={label}
              currencyCode={currencyCode}
              invalid={!fits}
              value={take || undefined}
              onRefusal={refusals.track(paymentId)}
              onChange={(amount) => setSplitTake(paymentId, amount ?? 0)}
            />
          </Field>
        );
      })}
    </div>
  );
}
