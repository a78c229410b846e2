/*
 * Lays out who is owed what as one table with three groups of rows under shared heads: people with
 * a balance, then people whose figures can't be shown, then people paid elsewhere. The table
 * component works out the permissions and hands each row just the callbacks that apply to it. The
 * rows hold no state: a click on pay or leave goes straight up through the callbacks with the
 * balance or the person. The heads, the rows with figures and the rows without them must agree on
 * the number of columns, in the wide layout as in the narrow one.
 */
import { memo } from "react";
import { Link } from "react-router";
import { isOwed, type PayoutBalance } from "#shared/business/pay/payout-ledger.ts";
import type { PaidElsewhereRow } from "#shared/business/pay/payout-roster.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { isSalariedStaffRole } from "#shared/constants/roles.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { LinkedRow, ROW_LINK } from "#ui/components/LinkedRow.tsx";
import { TableCell, TableHead, TableRow } from "#ui/components/Table.tsx";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { PayTable } from "#ui/screens/pay/PayTable.tsx";
import { Amount } from "#ui/screens/pay/pieces.tsx";
import { fill } from "#ui/strings/fill.ts";
import { roleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface BalanceActions {
  /** Nobody pays themselves. */
  readonly ownId: string;
  readonly onPay: (balance: PayoutBalance) => void;
  /**
   * Asked for each person while the table renders, so it should be quick and free of side effects.
   */
  readonly mayMarkLeave: (person: User) => boolean;
  readonly onMarkLeave: (person: User) => void;
}

interface BalanceTableProps extends BalanceActions {
  readonly balances: readonly PayoutBalance[];
  /**
   * These people get a row with a reason in place of figures, and no pay button.
   */
  readonly unreadable: readonly User[];
  readonly paidElsewhere: readonly PaidElsewhereRow[];
}

interface LeaveProps {
  /** Absent where the person's leave may not be marked. */
  readonly onMarkLeave: BalanceActions["onMarkLeave"] | undefined;
}

/**
 * The row takes an already decided onMarkLeave, so mayMarkLeave isn't among its props.
 */
interface BalanceRowProps extends LeaveProps, Pick<BalanceTableProps, "ownId" | "onPay"> {
  readonly balance: PayoutBalance;
  readonly mayOpenRecord: boolean;
}

/**
 * Shared by heads and cells, so that a column's head and its figures disappear together when the
 * container is narrow. Person, owed and the buttons stay.
 */
const DETAIL = "text-right @max-4xl:hidden";
const DETAIL_CELL = `${DETAIL} [&_[dir]]:font-text`;

export function BalanceTable(props: BalanceTableProps) {
  // What remains in row is ownId and onPay, which are spread onto the rows with figures. A prop
  // added to BalanceActions would end up there too unless it is taken out here.
  const { balances, unreadable, paidElsewhere, mayMarkLeave, onMarkLeave, ...row } = props;
  const t = useStrings();
  const mayOpenRecord = isOpenTo(ROUTES.artisan, useRouteAccess());
  // Returns the very callback it was given, not a new closure per person, because a fresh function
  // on each render would defeat the memo on the rows.
  const leaveOf = (user: User) => (mayMarkLeave(user) ? onMarkLeave : undefined);
  // The map makes a new array, so the sort leaves the order of the balances prop alone. With
  // earned amounts of 300, 1200 and 800 it picks 1200; with no balances highest is undefined and
  // no room is reserved.
  const [highest] = balances.map(({ earned }) => earned).sort((a, b) => b.amount - a.amount);
  // A payout must not change a column's width: the names would wrap anew, and move the next "Pay" from under the hand.
  const room = highest && (
    <div aria-hidden className="invisible h-0 text-sm">
      <Amount money={highest} />
    </div>
  );
  // Six columns. The invisible amount sits in the paid and owed heads because those are the two
  // figures a payout moves: one grows while the other shrinks, and both columns are already as
  // wide as the highest earned amount needs.
  const heads = (
    <>
      <TableHead>{t.payoutsColumnArtisan}</TableHead>
      <TableHead className={DETAIL}>{t.payoutsColumnEarned}</TableHead>
      <TableHead className={DETAIL}>{t.payoutsColumnWage}</TableHead>
      <TableHead className={DETAIL}>
        {t.payoutsColumnPaid}
        {room}
      </TableHead>
      <TableHead className="text-right">
        {t.payoutsColumnOwed}
        {room}
      </TableHead>
      <TableHead />
    </>
  );
  // The three lists are separate arrays, so a key has to be unique only within its own list. Their
  // order here is the order on screen.
  return (
    <PayTable heads={heads}>
      {balances.map((balance) => (
        <BalanceRow
          key={balance.user.id}
          balance={balance}
          mayOpenRecord={mayOpenRecord}
          onMarkLeave={leaveOf(balance.user)}
          {...row}
        />
      ))}
      {unreadable.map((user) => (
        <RowWithoutFigures key={user.id} user={user} reason={t.payPersonNeedsUpdate} onMarkLeave={leaveOf(user)} />
      ))}
      {paidElsewhere.map(({ user }) => (
        <RowWithoutFigures key={user.id} user={user} reason={t.staffPaidByHeadOffice} onMarkLeave={leaveOf(user)} />
      ))}
    </PayTable>
  );
}

/**
 * Memoised, so a row is drawn again only when its balance, a permission, a callback or the strings
 * change. The last cell has three outcomes: settled shows the badge, owed to somebody else shows
 * the button, and owed to the user themselves shows neither. The box around them has a minimum
 * width, so the leave button beside it hardly shifts between these cases.
 */
const BalanceRow = memo(function BalanceRow(props: BalanceRowProps) {
  const { balance, mayOpenRecord, ownId, onPay, onMarkLeave } = props;
  const t = useStrings();
  // The salaried flag of the balance decides whether a wage is shown, while the user's present
  // role decides whether the name is a link. The two can differ, so one can't stand in for the
  // other.
  const { user, salaried } = balance;
  return (
    <LinkedRow>
      <PersonCell user={user} isLinked={mayOpenRecord && !isSalariedStaffRole(user.role)} />
      <TableCell className={DETAIL_CELL}>
        <Amount money={balance.commissionEarned} />
      </TableCell>
      <TableCell className={DETAIL_CELL}>
        <Amount money={salaried ? balance.salaryAccrued : undefined} />
      </TableCell>
      <TableCell className={DETAIL_CELL}>
        <Amount money={balance.paidOut} />
      </TableCell>
      <TableCell className="text-right">
        <Amount money={balance.owed} />
      </TableCell>
      <TableCell>
        <div className="flex items-center justify-end gap-near">
          <LeaveButton user={user} onMarkLeave={onMarkLeave} />
          <div className="flex min-w-20 justify-end">
            {!isOwed(balance) && <Badge variant="success">{t.payoutsSettled}</Badge>}
            {isOwed(balance) && user.id !== ownId && (
              <Button
                variant="outline"
                size="sm"
                aria-label={fill(t.staffPayName, { name: user.name })}
                onClick={() => onPay(balance)}
              >
                {t.payoutsPay}
              </Button>
            )}
          </div>
        </div>
      </TableCell>
    </LinkedRow>
  );
});

interface RowWithoutFiguresProps extends LeaveProps {
  readonly user: User;
  readonly reason: string;
}

/**
 * The reason is rendered twice and the container width shows one of them. Wide, it spans the four
 * figure columns: 1 + 4 + 1 makes the six of the heads. Narrow, three of those are hidden, and a
 * plain cell takes the place of the owed column: 1 + 1 + 1. A new column in the heads needs a new
 * colSpan here.
 */
const RowWithoutFigures = memo(function RowWithoutFigures({ user, reason, onMarkLeave }: RowWithoutFiguresProps) {
  return (
    <TableRow className="text-muted-foreground">
      <PersonCell user={user} isLinked={false} />
      <TableCell colSpan={4} className="text-center @max-4xl:hidden">
        {reason}
      </TableCell>
      <TableCell className="text-right @4xl:hidden">{reason}</TableCell>
      <TableCell className="pe-25 text-end">
        <LeaveButton user={user} onMarkLeave={onMarkLeave} />
      </TableCell>
    </TableRow>
  );
});

function PersonCell({ user, isLinked }: { readonly user: User; readonly isLinked: boolean }) {
  const t = useStrings();
  // Isolated, so that a name written in the other direction doesn't reorder the badges and text
  // around it.
  const name = <bdi>{user.name}</bdi>;
  return (
    <TableCell>
      <div className="flex flex-wrap items-center gap-x-near">
        {isLinked ? (
          <Link to={pathTo(ROUTES.artisan, { designerId: user.id })} className={ROW_LINK}>
            {name}
          </Link>
        ) : (
          name
        )}
        <Badge variant="secondary">{roleLabel(user.role, t)}</Badge>
        {!user.active && <Badge variant="warning">{t.designArtisanClosed}</Badge>}
      </div>
    </TableCell>
  );
}

/**
 * A missing callback is how the table says that leave may not be marked, so nothing is drawn, not
 * even a disabled button.
 */
function LeaveButton({ user, onMarkLeave }: LeaveProps & { readonly user: User }) {
  const t = useStrings();
  if (!onMarkLeave) return null;
  return (
    <Button
      variant="ghost"
      size="sm"
      aria-label={fill(t.leaveMarkName, { name: user.name })}
      onClick={() => onMarkLeave(user)}
    >
      {t.leaveMark}
    </Button>
  );
}
