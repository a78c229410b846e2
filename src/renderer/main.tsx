import "#ui/boot/log-failures.ts";
import "#shared/load.ts";
import { booting } from "#ui/boot/begin.ts";

// The imports above run first, in their order: the database opens while the rest is still being evaluated.
import "#ui/styles/app.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { createBrowserRouter, RouterProvider } from "react-router";
import { App } from "#ui/App.tsx";
import { ignoreStrayClicks } from "#ui/components/focus/stray-clicks.ts";
import { ThemeProvider } from "#ui/components/theme.tsx";
import { Toaster2 } from "#ui/components/Toaster2.tsx";
import { TooltipProvider } from "#ui/components/TooltipProvider.tsx";
import { ScreenErrorBoundary } from "#ui/routes/ScreenErrorBoundary.tsx";
import { AppDirection, LanguageProvider } from "#ui/strings/language.tsx";

ignoreStrayClicks();
const container = document.getElementById("root");
if (!container) throw new Error("The page has no root element.");
const router = createBrowserRouter([
  {
    path: "*",
    element: (
      <ScreenErrorBoundary>
        <App booting={booting} />
      </ScreenErrorBoundary>
    ),
  },
]);
createRoot(container).render(
  <StrictMode>
    <ThemeProvider>
      <LanguageProvider>
        <AppDirection>
          <TooltipProvider>
            {/* In a transition, the screen that is left would still take keys, and could change the address back. */}
            <RouterProvider router={router} useTransitions={false} />
            <Toaster2 richColors />
          </TooltipProvider>
        </AppDirection>
      </LanguageProvider>
    </ThemeProvider>
  </StrictMode>,
);
