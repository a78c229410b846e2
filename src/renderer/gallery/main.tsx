import { StrictMode, useEffect } from "react";
import { createRoot } from "react-dom/client";
import { SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { ThemeProvider, useTheme } from "#ui/components/theme.tsx";
import { Toaster2 } from "#ui/components/Toaster2.tsx";
import { TooltipProvider } from "#ui/components/TooltipProvider.tsx";
import "#ui/gallery/gallery.css";
import { ActionsPage } from "#ui/gallery/ActionsPage.tsx";
import { BoxesPage } from "#ui/gallery/BoxesPage.tsx";
import { ChoosingPage } from "#ui/gallery/ChoosingPage.tsx";
import { DatesPage } from "#ui/gallery/DatesPage.tsx";
import { FloatingPage } from "#ui/gallery/FloatingPage.tsx";
import { InLanguage } from "#ui/gallery/InLanguage.tsx";
import { LayoutPage } from "#ui/gallery/LayoutPage.tsx";
import { PaymentPage } from "#ui/gallery/PaymentPage.tsx";

/** Every widget in every state: ?lang=fa|ur|en &theme=light|dark &page=actions|… */
const PAGES = {
  actions: ActionsPage,
  boxes: BoxesPage,
  choosing: ChoosingPage,
  dates: DatesPage,
  floating: FloatingPage,
  layout: LayoutPage,
  payment: PaymentPage,
};

const query = new URLSearchParams(location.search);
const language = keysOf(SUPPORTED_LANGUAGES).find((code) => code === query.get("lang")) ?? "fa";
const theme = query.get("theme") === "dark" ? "dark" : "light";
const page = keysOf(PAGES).find((name) => name === query.get("page"));

const addressWith = (name: string, value: string) => {
  const next = new URLSearchParams(query);
  next.set(name, value);
  return `?${next.toString()}`;
};

function Links({ name, values, current }: { name: string; values: readonly string[]; current: string | undefined }) {
  return (
    <span className="flex gap-near">
      {values.map((value) => (
        <a
          key={value}
          href={addressWith(name, value)}
          aria-current={value === current}
          className="underline-offset-4 aria-[current=true]:font-title aria-[current=false]:underline"
        >
          {value}
        </a>
      ))}
    </span>
  );
}

function Gallery() {
  const { setTheme } = useTheme();
  useEffect(() => setTheme(theme), [setTheme]);
  return (
    <>
      <nav dir="ltr" className="flex gap-screen px-group pt-near text-xs">
        <Links name="lang" values={keysOf(SUPPORTED_LANGUAGES)} current={language} />
        <Links name="theme" values={["light", "dark"]} current={theme} />
        <Links name="page" values={["all", ...keysOf(PAGES)]} current={page ?? "all"} />
        <a href={`gallery-builder.html?lang=${language}&theme=${theme}`} className="underline underline-offset-4">
          builder
        </a>
      </nav>
      {keysOf(PAGES)
        .filter((name) => page === undefined || name === page)
        .map((name) => {
          const Page = PAGES[name];
          return (
            <main key={name} className="grid grid-cols-4 items-start gap-field p-group">
              <Page />
            </main>
          );
        })}
    </>
  );
}

document.documentElement.lang = language;
document.documentElement.dir = SUPPORTED_LANGUAGES[language].direction;
const container = document.getElementById("root");
if (container) {
  createRoot(container).render(
    <StrictMode>
      <ThemeProvider defaultTheme={theme}>
        <InLanguage language={language}>
          <TooltipProvider>
            <Toaster2 richColors />
            <Gallery />
          </TooltipProvider>
        </InLanguage>
      </ThemeProvider>
    </StrictMode>,
  );
}
