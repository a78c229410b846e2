import { Suspense } from "react";
import { Route, Routes } from "react-router";
import {
  Loading,
  RedirectIfSignedIn,
  RequirePairedTerminal,
  RequirePasswordSet,
  RequireSession,
  RequireStore,
} from "#ui/routes/guards.tsx";
import { CLOCK_PATH, PAIRING_PATH } from "#ui/routes/route-table.ts";
import { ClockScreen, prefetch, screen } from "#ui/routes/screen-loading.ts";
import { NotPairedScreen } from "#ui/screens/pairing/NotPairedScreen.tsx";
import { ChangePasswordScreen } from "#ui/screens/sign-in/ChangePasswordScreen.tsx";
import { RequireKnownTime } from "#ui/screens/sign-in/RequireKnownTime.tsx";
import { SelectStoreScreen } from "#ui/screens/sign-in/SelectStoreScreen.tsx";
import { SignInScreen } from "#ui/screens/sign-in/SignInScreen.tsx";

const ShellRoutes = screen("shell", async () => (await import("#ui/routes/ShellRoutes.tsx")).ShellRoutes);

/** What can follow the sign-in form loads while the password is typed. Any earlier, it would hold up the form. */
const prefetchWhatFollows = () => prefetch([ShellRoutes, ClockScreen]);

export const AppRoutes = () => (
  <Suspense fallback={<Loading isPage />}>
    <GuardedRoutes />
  </Suspense>
);

/** Each guard relies on the guards around it. */
const GuardedRoutes = () => (
  <Routes>
    <Route path={PAIRING_PATH} element={<NotPairedScreen />} />
    <Route element={<RequirePairedTerminal />}>
      <Route element={<RequireKnownTime />}>
        <Route element={<RedirectIfSignedIn />}>
          <Route path="/sign-in" element={<SignInScreen onShown={prefetchWhatFollows} />} />
        </Route>
        <Route path={CLOCK_PATH} element={<ClockScreen />} />
        <Route element={<RequireSession />}>
          <Route path="/change-password" element={<ChangePasswordScreen />} />
          <Route element={<RequirePasswordSet />}>
            <Route path="/select-store" element={<SelectStoreScreen />} />
            <Route element={<RequireStore />}>
              <Route path="*" element={<ShellRoutes />} />
            </Route>
          </Route>
        </Route>
      </Route>
    </Route>
  </Routes>
);
