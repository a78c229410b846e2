import ArrowLeft from "lucide-react/icons/arrow-left";
import Clock from "lucide-react/icons/clock";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useState } from "react";
import type { PunchKind } from "#shared/constants/attendance.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Screen } from "#ui/components/Screen.tsx";
import type { ClockRow } from "#ui/db/attendance/board.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { ClockListRow } from "#ui/screens/attendance/ClockListRow.tsx";
import { PasswordDialog } from "#ui/screens/attendance/PasswordDialog.tsx";
import { PunchHistory } from "#ui/screens/attendance/PunchHistory.tsx";
import { type ClockModel, useClock } from "#ui/screens/attendance/useClock.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** A page of its own, outside the shell: it also works while nobody is signed in. */
export function ClockScreen() {
  const t = useStrings();
  const model = useClock();
  return (
    <main className="h-svh">
      <Screen className="items-center p-screen">
        <Card className="w-full max-w-4xl gap-0 py-0">
          <CardHeader className="grid-cols-[1fr_auto] items-center border-b py-field">
            <CardTitle render={<h1 />} className="flex items-center gap-near text-xl">
              <Clock className="size-5 text-primary" />
              {t.clockTitle}
            </CardTitle>
            <ButtonLink to={ROUTES.home.path} variant="outline" className="row-span-2" autoFocus>
              <ArrowLeft className="mirrored" />
              {t.back}
            </ButtonLink>
            <p className="text-muted-foreground">{t.clockSubtitle}</p>
          </CardHeader>
          <div className="min-h-0 overflow-y-auto [scrollbar-gutter:stable]">
            <Board {...model} />
          </div>
          <CardContent className="grid gap-tight border-t py-field text-xs text-muted-foreground">
            <p>{t.clockListedNote}</p>
            {model.isOffline && <p>{t.clockOfflineNote}</p>}
          </CardContent>
        </Card>
      </Screen>
    </main>
  );
}

function Board({ branch, board, manager, isOffline }: ClockModel) {
  const t = useStrings();
  // The row as it was when the button was pressed, so that a punch from another till cannot switch the dialog between
  // in and out.
  const [punching, setPunching] = useState<{ readonly row: ClockRow; readonly kind: PunchKind }>();
  if (board === undefined) return null;
  if (board === null || !branch) {
    return (
      <div className="p-group">
        <Alert variant="warning" role="status">
          <TriangleAlert />
          {t.clockOff}
        </Alert>
      </div>
    );
  }
  if (board.rows.length === 0) {
    return <EmptyNotice icon={Clock} title={t.clockEmpty} />;
  }
  return (
    <>
      <ul className="divide-y">
        {board.rows.map((row) => (
          <ClockListRow
            key={row.user.id}
            row={row}
            clock={board}
            onPunch={(kind) => setPunching({ row, kind })}
            history={manager && <PunchHistory row={row} manager={manager} />}
          />
        ))}
      </ul>
      {punching && (
        <PasswordDialog
          {...punching}
          clock={board}
          branch={branch}
          isOffline={isOffline}
          onClose={() => setPunching(undefined)}
        />
      )}
    </>
  );
}
