import { useEffect, useState } from "react";
import { Outlet } from "react-router";
import { useReplication } from "#ui/boot/replication.ts";
import { useIsTimeLost, useServerContact } from "#ui/boot/server-contact.ts";
import { branchZone$ } from "#ui/db/attendance/board.ts";
import { usePairedBranch } from "#ui/features/attendance/contexts.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { Loading } from "#ui/routes/guards.tsx";
import { TimeQuestion } from "#ui/screens/sign-in/TimeQuestion.tsx";

/** Head office tells the time within a moment, if it can be reached. */
const PATIENCE_MS = 3000;

/** A route guard: while nobody knows what day it is, the till asks before anything can be dated. */
export const RequireKnownTime = () => (useIsTimeLost() ? <UnknownTime /> : <Outlet />);

function UnknownTime() {
  const brand = useBrand();
  const zone = useStream(branchZone$, usePairedBranch());
  const reading = useServerContact()?.clockReading;
  const isOffline = useReplication().connection.failureCode !== undefined;
  const [isAsking, setAsking] = useState(false);
  // The question stays while the till tries to connect again.
  if (isOffline && !isAsking) setAsking(true);
  useEffect(() => {
    const timer = setTimeout(() => setAsking(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);

  // Before its first data the till cannot sell anything.
  if (zone === null) return <Outlet />;
  if (!brand || !zone || !reading || !isAsking) return <Loading isPage />;
  return <TimeQuestion brand={brand} zone={zone} reading={reading} />;
}
