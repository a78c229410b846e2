import { type ComponentType, Suspense } from "react";
import { Route, Routes, useParams } from "react-router";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import {
  Redirect,
  RedirectIfSignedIn,
  RequirePairedTerminal,
  RequirePasswordSet,
  RequireRoute,
  RequireSession,
  RequireStore,
} from "#ui/routes/guards.tsx";
import { CLOCK_PATH, PAIRING_PATH } from "#ui/routes/route-table.ts";
import { ClockScreen, LOADED_ROUTES } from "#ui/routes/screen-loading.ts";
import { NotPairedScreen } from "#ui/screens/pairing/NotPairedScreen.tsx";
import { AppShell } from "#ui/screens/shell/AppShell.tsx";
import { HomeScreen } from "#ui/screens/shell/HomeScreen.tsx";
import { ChangePasswordScreen } from "#ui/screens/sign-in/ChangePasswordScreen.tsx";
import { SelectStoreScreen } from "#ui/screens/sign-in/SelectStoreScreen.tsx";
import { SignInScreen } from "#ui/screens/sign-in/SignInScreen.tsx";

/** Each guard relies on the guards around it. The routes inside the shell come from the route table. */
export const AppRoutes = () => (
  <Routes>
    <Route path={PAIRING_PATH} element={<NotPairedScreen />} />
    <Route element={<RequirePairedTerminal />}>
      <Route element={<RedirectIfSignedIn />}>
        <Route path="/sign-in" element={<SignInScreen />} />
      </Route>
      <Route
        path={CLOCK_PATH}
        element={
          <Suspense fallback={<ScreenLoading />}>
            <ClockScreen />
          </Suspense>
        }
      />
      <Route element={<RequireSession />}>
        <Route path="/change-password" element={<ChangePasswordScreen />} />
        <Route element={<RequirePasswordSet />}>
          <Route path="/select-store" element={<SelectStoreScreen />} />
          <Route element={<RequireStore />}>
            <Route element={<AppShell />}>
              <Route path="/" element={<HomeScreen />} />
              {LOADED_ROUTES.map(({ key, Screen, ...route }) => (
                <Route
                  key={key}
                  path={route.path}
                  element={
                    <RequireRoute route={route}>
                      <WithParams Screen={Screen} />
                    </RequireRoute>
                  }
                />
              ))}
            </Route>
          </Route>
        </Route>
      </Route>
    </Route>
    <Route path="*" element={<Redirect to="/" />} />
  </Routes>
);

const WithParams = ({ Screen }: { readonly Screen: ComponentType<Record<string, string>> }) => (
  <Screen {...(useParams() as Record<string, string>)} />
);
