import { Navigate } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { PairingView } from "#ui/screens/pairing/PairingView.tsx";
import { usePairing } from "#ui/screens/pairing/usePairing.ts";

export function NotPairedScreen() {
  const { terminal } = useBoot();
  const pairing = usePairing();
  if (terminal.provisioned) return <Navigate to={ROUTES.home.path} replace />;
  return <PairingView terminal={terminal} {...pairing} />;
}
