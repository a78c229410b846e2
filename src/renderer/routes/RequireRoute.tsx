import type { ReactNode } from "react";
import type { Capability } from "#shared/constants/capabilities.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { Loading, Redirect } from "#ui/routes/guards.tsx";
import { brandHas, missingCapabilitiesFor } from "#ui/routes/navigation.ts";
import { NoticeCard } from "#ui/routes/NoticeCard.tsx";
import type { AppRoute } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Checks the route's brand feature first, then the user's capabilities. */
export function RequireRoute({ route, children }: { readonly route: AppRoute; readonly children: ReactNode }) {
  const { authorizationReady, can } = useSession();
  const brand = useBrand();
  if (route.brandHas) {
    if (!brand) return <Loading />;
    if (!brandHas(brand, route.brandHas)) return <Redirect to="/" />;
  }
  if (route.needs) {
    if (!authorizationReady) return <Loading />;
    const missing = missingCapabilitiesFor(route, can);
    if (missing) return <CapabilityRefused wanted={missing} />;
  }
  return children;
}

/** Also shown to somebody who takes the till over on a page that only the last person may open. */
function CapabilityRefused({ wanted }: { readonly wanted: readonly Capability[] }) {
  const t = useStrings();
  const { user } = useSession();
  return (
    <NoticeCard
      title={t.notAllowedTitle}
      notice={
        <Alert variant="warning" role="status">
          {fill(t.notAllowedDetail, { name: user?.name ?? "" })}
        </Alert>
      }
      code={wanted.join(" / ")}
    >
      <ButtonLink to="/">{t.goHome}</ButtonLink>
    </NoticeCard>
  );
}
