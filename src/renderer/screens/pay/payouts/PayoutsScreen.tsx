import { memo, useCallback, useState } from "react";
import { isListed, type PayoutBalance, type PayoutLedger } from "#shared/business/pay/payout-ledger.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { cn } from "#ui/components/cn.ts";
import { Below, Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { mayMarkLeaveOf } from "#ui/db/attendance/leave.ts";
import { type PayoutInput, recordPayout, voidPayout } from "#ui/db/pay/pay-out.ts";
import { useLeaveContext } from "#ui/features/attendance/contexts.ts";
import { MarkLeaveDialog } from "#ui/features/attendance/MarkLeaveDialog.tsx";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { LedgerProgress } from "#ui/screens/pay/LedgerProgress.tsx";
import { Balances } from "#ui/screens/pay/payouts/Balances.tsx";
import { EarnedTwice } from "#ui/screens/pay/payouts/EarnedTwice.tsx";
import { LedgerFigures } from "#ui/screens/pay/payouts/LedgerFigures.tsx";
import { PayDialog } from "#ui/screens/pay/payouts/PayDialog.tsx";
import { PayoutHistory } from "#ui/screens/pay/payouts/PayoutHistory.tsx";
import { DoneNotices, LoadingScreen } from "#ui/screens/pay/pieces.tsx";
import { type PayDesk, usePayDesk, usePayoutLedger } from "#ui/screens/pay/usePayDesk.ts";
import { VoidPayoutDialog } from "#ui/screens/pay/VoidPayoutDialog.tsx";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

type OpenDialog =
  | { readonly kind: "pay"; readonly balance: PayoutBalance }
  | { readonly kind: "void"; readonly payout: DesignerPayment }
  | { readonly kind: "leave"; readonly person: User };

export function PayoutsScreen() {
  const t = useStrings();
  const desk = usePayDesk();
  return desk ? <Payouts desk={desk} /> : <LoadingScreen title={t.payoutsTitle} />;
}

function Payouts({ desk }: { readonly desk: PayDesk }) {
  const t = useStrings();
  const ledger = usePayoutLedger(desk);
  const [dialog, setDialog] = useState<OpenDialog>();
  const [done, setDone] = useState<string>();

  const open = useCallback((next: OpenDialog) => {
    setDone(undefined);
    setDialog(next);
  }, []);

  return (
    <Screen>
      <ScreenHeader title={t.payoutsTitle} />
      <DoneNotices text={done} />
      <ScreenBody>
        {/* Has the notice's height without it: at the end of the page, everything would move when a dialog takes it away. */}
        <div className={cn("mx-auto flex max-w-6xl flex-col gap-field", !done && "pb-15.5")}>
          <LedgerFigures ledger={ledger} />
          {ledger === undefined && <LedgerProgress desk={desk} />}
          {ledger && <EarnedTwice desk={desk} onDone={setDone} />}
          <Tables desk={desk} ledger={ledger} onOpen={open} />
        </div>
      </ScreenBody>
      {dialog && <PayoutsDialog desk={desk} dialog={dialog} onDone={setDone} onClose={() => setDialog(undefined)} />}
    </Screen>
  );
}

interface TablesProps {
  readonly desk: PayDesk;
  readonly ledger: PayoutLedger | null | undefined;
  readonly onOpen: (dialog: OpenDialog) => void;
}

/** Memoised, so that opening and closing a dialog does not render them. */
const Tables = memo(function Tables({ desk, ledger, onOpen }: TablesProps) {
  const { can } = useSession();
  const { context, brand } = desk;
  const leaveContext = useLeaveContext();
  // Stable, so that a payout renders only the rows that it changes.
  const onPay = useCallback((balance: PayoutBalance) => onOpen({ kind: "pay", balance }), [onOpen]);
  const onMarkLeave = useCallback((person: User) => onOpen({ kind: "leave", person }), [onOpen]);
  const onVoid = useCallback((payout: DesignerPayment) => onOpen({ kind: "void", payout }), [onOpen]);
  return (
    <>
      <Balances
        ledger={ledger ?? undefined}
        ownId={context.actor.userId}
        onPay={onPay}
        mayMarkLeave={(person) => leaveContext !== undefined && mayMarkLeaveOf(brand, leaveContext, person)}
        onMarkLeave={onMarkLeave}
      />
      <Below isWaiting={ledger === undefined}>
        <PayoutHistory
          desk={desk}
          people={ledger ? [...ledger.balances.filter(isListed).map(({ user }) => user), ...ledger.unreadable] : []}
          onVoid={can("designer_payment.void") ? onVoid : undefined}
        />
      </Below>
    </>
  );
});

interface PayoutsDialogProps {
  readonly desk: PayDesk;
  readonly dialog: OpenDialog;
  readonly onDone: (message: string) => void;
  readonly onClose: () => void;
}

/** Holds the state of the write, so that saving does not render the tables behind the dialog. */
function PayoutsDialog({ desk, dialog, onDone, onClose }: PayoutsDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  const { context, brand, today } = desk;
  const leaveContext = useLeaveContext();
  const { isBusy, isRunning, error, run } = useWrite("payouts", { showsBusyLate: dialog.kind === "pay" });
  const closeUnlessWriting = () => {
    if (!isRunning()) onClose();
  };
  const state = { saving: isBusy, error, onClose: closeUnlessWriting };

  if (dialog.kind === "pay") {
    const pay = (input: PayoutInput) =>
      run("could not record the payout", async () => {
        await recordPayout(database, input, context);
        onDone(fill(t.payoutDialogDone, { name: dialog.balance.user.name }));
      });
    return <PayDialog {...state} desk={desk} opened={dialog.balance} onConfirm={pay} />;
  }
  if (dialog.kind === "void") {
    const confirmVoid = (reason: string) =>
      run("could not void the payout", async () => {
        await voidPayout(database, dialog.payout.id, reason, context);
        onDone(fill(t.payoutVoidDone, { name: dialog.payout.designerName }));
      });
    return <VoidPayoutDialog {...state} payout={dialog.payout} onConfirm={confirmVoid} />;
  }
  if (!leaveContext) return null;
  return (
    <MarkLeaveDialog
      person={dialog.person}
      context={leaveContext}
      calendarSystem={brand.calendarSystem}
      countryCode={brand.countryCode}
      today={today}
      onCancel={onClose}
      onDone={() => {
        onClose();
        onDone(t.leaveDone);
      }}
    />
  );
}
