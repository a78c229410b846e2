import { Navigate, Outlet } from "react-router";
import { useBoot } from "#ui/boot/boot-value.ts";
import { PAIRING_PATH } from "#ui/routes/route-table.ts";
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

/** Replaces the history entry; otherwise Back would run into the guard again. */
export const Redirect = ({ to }: { readonly to: string }) => <Navigate to={to} replace />;

export function Loading({ isPage = false }: { readonly isPage?: boolean }) {
  const t = useStrings();
  const Region = isPage ? "main" : "div";
  return (
    <Region className={`flex items-center justify-center text-muted-foreground ${isPage ? "min-h-svh" : "min-h-full"}`}>
      {t.loading}
    </Region>
  );
}
