import type { PayoutBalance } from "#shared/business/pay/payout-ledger.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { mayMarkLeaveOf } from "#ui/db/attendance/leave.ts";
import { recordPayout, voidPayout } from "#ui/db/pay/pay-out.ts";
import { useLeaveContext } from "#ui/features/attendance/contexts.ts";
import { MarkLeaveDialog } from "#ui/features/attendance/MarkLeaveDialog.tsx";
import { Balances } from "#ui/screens/pay/payouts/Balances.tsx";
import { LedgerFigures } from "#ui/screens/pay/payouts/LedgerFigures.tsx";
import { PayDialog } from "#ui/screens/pay/payouts/PayDialog.tsx";
import { PayoutHistory } from "#ui/screens/pay/payouts/PayoutHistory.tsx";
import { DoneRegion, LoadingScreen } from "#ui/screens/pay/pieces.tsx";
import { type PayDesk, usePayDesk, usePayoutLedger } from "#ui/screens/pay/usePayDesk.ts";
import { usePayWrites } from "#ui/screens/pay/usePayWrites.ts";
import { VoidPayoutDialog } from "#ui/screens/pay/VoidPayoutDialog.tsx";
import { useSession } from "#ui/session/session-value.ts";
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
  const { database } = useBoot();
  const { can } = useSession();
  const { context, brand, today } = desk;
  const ledger = usePayoutLedger(desk);
  const leaveContext = useLeaveContext();
  const { dialog, done, setDone, dialogProps, open, write } = usePayWrites<OpenDialog>("payouts");

  return (
    <Screen>
      <ScreenHeader title={t.payoutsTitle} />
      <ScreenBody>
        <div className="mx-auto flex max-w-6xl flex-col gap-group">
          <LedgerFigures ledger={ledger} />
          <DoneRegion text={done} />
          <Balances
            ledger={ledger ?? undefined}
            ownId={context.actor.userId}
            onPay={(balance) => open({ kind: "pay", balance })}
            mayMarkLeave={(person) => leaveContext !== undefined && mayMarkLeaveOf(brand, leaveContext, person)}
            onMarkLeave={(person) => open({ kind: "leave", person })}
          />
          <PayoutHistory
            desk={desk}
            people={ledger?.balances.map(({ user }) => user) ?? []}
            onVoid={can("designer_payment.void") ? (payout) => open({ kind: "void", payout }) : undefined}
          />
        </div>
      </ScreenBody>
      {dialog?.kind === "pay" && (
        <PayDialog
          {...dialogProps}
          desk={desk}
          balance={dialog.balance}
          onConfirm={(input) =>
            write("could not record the payout", t.payoutDialogDone, () => recordPayout(database, input, context))
          }
        />
      )}
      {dialog?.kind === "void" && (
        <VoidPayoutDialog
          {...dialogProps}
          payout={dialog.payout}
          onConfirm={(reason) =>
            write("could not void the payout", t.payoutVoidDone, () =>
              voidPayout(database, dialog.payout.id, reason, context),
            )
          }
        />
      )}
      {dialog?.kind === "leave" && leaveContext && (
        <MarkLeaveDialog
          person={dialog.person}
          context={leaveContext}
          calendarSystem={brand.calendarSystem}
          countryCode={brand.countryCode}
          today={today}
          onCancel={dialogProps.onClose}
          onDone={() => {
            dialogProps.onClose();
            setDone(t.leaveDone);
          }}
        />
      )}
    </Screen>
  );
}
