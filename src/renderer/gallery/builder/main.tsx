import { StrictMode, useState } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { BuilderHost } from "#ui/builder/BuilderHost.tsx";
import { type BuilderHandle, mount } from "#ui/builder/mount.ts";
import { sampleLibrary, sampleState } from "#ui/gallery/builder/samples.ts";
import { browserPersistence, tracer } from "#ui/gallery/builder/standalone-host.ts";
import "#ui/gallery/gallery.css";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";

/*
 * The pattern builder with the sample shop's tiles.
 *   ?lang=fa|en &theme=light|dark &tiles=2000 &filled &readOnly
 *   &standalone switches on everything that the till's screens switch off; with &keep it stores in the browser.
 * Tests and the console use `window.builder` (the handle), `window.tracer` and `window.showBuilder(false | true)`.
 */

const query = new URLSearchParams(location.search);
const lang = query.get("lang") === "en" ? "en" : "fa";
const country = lang === "fa" ? "IR" : "AE";
const theme = query.get("theme") === "dark" ? "dark" : "light";
const readOnly = query.has("readOnly");
const library = sampleLibrary(lang, Number(query.get("tiles")));
const state = sampleState(query.has("filled") ? library.tiles : []);

const expose = (builder: BuilderHandle | null) => Object.assign(window, { builder });

/** As a screen of the till shows it. F1 stands for the till's shortcuts, and its presses are counted on the element. */
function Hosted({ isShown }: { readonly isShown: boolean }) {
  const [presses, setPresses] = useState(0);
  useShortcut("newOrder", () => setPresses(presses + 1));
  return (
    <main className="h-dvh p-group" data-f1-presses={presses}>
      {isShown && (
        <BuilderHost initialState={state} {...{ library, lang, theme, country, readOnly }} onReady={expose} />
      )}
    </main>
  );
}

function hosted(container: HTMLElement): (isShown: boolean) => void {
  const root = createRoot(container);
  return (isShown) =>
    flushSync(() =>
      root.render(
        <StrictMode>
          <Hosted isShown={isShown} />
        </StrictMode>,
      ),
    );
}

function standalone(container: HTMLElement): (isShown: boolean) => void {
  container.className = "h-dvh";
  const scope = container.attachShadow({ mode: "open" });
  let handle: BuilderHandle | null = null;
  return (isShown) => {
    handle?.dispose();
    handle = isShown
      ? mount(scope, {
          lang,
          theme,
          country,
          readOnly,
          library,
          state: query.has("filled") ? state : undefined,
          keyboard: "global",
          tracer,
          persistence: query.has("keep") ? browserPersistence : undefined,
          chrome: { langSwitch: true, projectMenu: true, frames: true },
        })
      : null;
    expose(handle);
  };
}

document.documentElement.lang = lang;
document.documentElement.dir = lang === "fa" ? "rtl" : "ltr";
document.documentElement.classList.add(theme);
const container = document.getElementById("root");
if (container) {
  const showBuilder = query.has("standalone") ? standalone(container) : hosted(container);
  Object.assign(window, { showBuilder, tracer });
  showBuilder(true);
}
