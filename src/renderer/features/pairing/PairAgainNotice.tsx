import CloudOff from "lucide-react/icons/cloud-off";
import { Alert } from "#ui/components/Alert.tsx";
import { usePairAgainReason } from "#ui/features/pairing/usePairAgainReason.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { PAIRING_PATH } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Says why the pairing no longer works, with a link to the pairing screen. Renders nothing while it works. */
export function PairAgainNotice() {
  const t = useStrings();
  const reason = usePairAgainReason();
  if (!reason) return null;
  return (
    <Alert variant="destructive" role="status" className="items-center">
      <CloudOff />
      <div className="flex flex-wrap items-center justify-between gap-x-group gap-y-near">
        <p>{t[reason]}</p>
        <ButtonLink to={PAIRING_PATH} variant="outline" size="sm">
          {t.pairAgain}
        </ButtonLink>
      </div>
    </Alert>
  );
}
