import type { ComponentType } from "react";
import { Route, Routes, useParams } from "react-router";
import { Redirect } from "#ui/routes/guards.tsx";
import { RequireRoute } from "#ui/routes/RequireRoute.tsx";
import { LOADED_ROUTES } from "#ui/routes/screen-loading.ts";
import { AppShell } from "#ui/screens/shell/AppShell.tsx";
import { HomeScreen } from "#ui/screens/shell/HomeScreen.tsx";

/** What a signed-in user can open. The routes come from the route table. */
export const ShellRoutes = () => (
  <Routes>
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
    <Route path="*" element={<Redirect to="/" />} />
  </Routes>
);

const WithParams = ({ Screen }: { readonly Screen: ComponentType<Record<string, string>> }) => (
  <Screen {...(useParams() as Record<string, string>)} />
);
