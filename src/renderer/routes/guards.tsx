import type { ReactNode } from "react";
import { Navigate, Outlet } from "react-router";
import type { Capability } from "#shared/constants/capabilities.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import { brandHas, missingFor } from "#ui/routes/navigation.ts";
import { NoticeCard } from "#ui/routes/NoticeCard.tsx";
import { type AppRoute, PAIRING_PATH } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Route guards, outermost first. They render again when the session changes, so signing out redirects from any screen.
 */

export const RequirePairedTerminal = () =>
  useBoot().terminal.provisioned ? <Outlet /> : <Redirect to={PAIRING_PATH} />;

export function RedirectIfSignedIn() {
  const { status } = useSession();
  if (status === "restoring") return <Loading isPage />;
  return status === "signed-in" ? <Redirect to="/" /> : <Outlet />;
}

export function RequireSession() {
  const { status } = useSession();
  if (status === "restoring") return <Loading isPage />;
  return status === "signed-in" ? <Outlet /> : <Redirect to="/sign-in" />;
}

export const RequirePasswordSet = () =>
  useSession().session?.mustChangePassword ? <Redirect to="/change-password" /> : <Outlet />;

export const RequireStore = () => (useSession().session?.activeStoreId ? <Outlet /> : <Redirect to="/select-store" />);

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
    const missing = missingFor(route, can);
    if (missing) return <CapabilityRefused wanted={missing} />;
  }
  return children;
}

function CapabilityRefused({ wanted }: { readonly wanted: readonly Capability[] }) {
  const t = useStrings();
  return (
    <NoticeCard
      title={t.notFoundTitle}
      notice={
        <Alert variant="warning" role="status">
          {t.notFoundDetail}
        </Alert>
      }
      code={wanted.join(" / ")}
    />
  );
}

/** Replaces the history entry; otherwise Back would run into the guard again. */
export const Redirect = ({ to }: { readonly to: string }) => <Navigate to={to} replace />;

function Loading({ isPage = false }: { readonly isPage?: boolean }) {
  const t = useStrings();
  const Region = isPage ? "main" : "div";
  return (
    <Region className={`flex items-center justify-center text-muted-foreground ${isPage ? "min-h-svh" : "min-h-full"}`}>
      {t.loading}
    </Region>
  );
}
