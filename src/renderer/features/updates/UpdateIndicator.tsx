import { useUpdate } from "#ui/features/updates/useUpdate.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Shown to everybody when an update is ready. The screen it links to says who may install it. */
export function UpdateIndicator() {
  const t = useStrings();
  if (useUpdate().status.state !== "ready") return null;
  return (
    <ButtonLink to={ROUTES.settings.path} variant="outline" size="sm">
      {t.updateReadyPill}
    </ButtonLink>
  );
}
