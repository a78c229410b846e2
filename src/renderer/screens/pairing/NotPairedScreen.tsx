import { useState } from "react";
import { Navigate } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { usePairAgainReason } from "#ui/features/pairing/usePairAgainReason.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { PairingView } from "#ui/screens/pairing/PairingView.tsx";
import { usePairing } from "#ui/screens/pairing/usePairing.ts";

export function NotPairedScreen() {
  const { terminal } = useBoot();
  const pairing = usePairing();
  // Kept from the first render: a successful pairing stops replication, which clears the reason before the reload.
  const [isNeededAgain] = useState(usePairAgainReason() !== undefined);
  if (terminal.provisioned && !isNeededAgain) return <Navigate to={ROUTES.home.path} replace />;
  return <PairingView terminal={terminal} {...pairing} />;
}
