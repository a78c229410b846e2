import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useUpdateStatus } from "#ui/screens/shell/useUpdateStatus.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The way to a newer version that is ready to install. Everybody sees it; who may install it is told there. */
export function UpdateIndicator() {
  const t = useStrings();
  if (useUpdateStatus()?.state !== "ready") return null;
  return (
    <ButtonLink to={ROUTES.settings.path} variant="outline" size="sm">
      {t.updateReadyPill}
    </ButtonLink>
  );
}
