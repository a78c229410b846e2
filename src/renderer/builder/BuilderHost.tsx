import { useEffect, useEffectEvent, useLayoutEffect, useRef } from "react";
import type { TileLibrary } from "#pattern/render/tile.ts";
import type { Lang } from "#pattern/strings/lookup.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { CountryCode } from "#shared/constants/country-code.ts";
import { type BuilderHandle, type BuilderTheme, mount } from "#ui/builder/mount.ts";
import type { GarmentRules } from "#ui/builder/store/design.ts";

export interface BuilderHostProps {
  /** Read once, like `readOnly`. To change either, give the component a new `key`. */
  readonly initialState: SetState;
  readonly readOnly?: boolean;
  /** Applied again whenever its reference changes. */
  readonly library: TileLibrary;
  readonly lang: Lang;
  readonly theme: BuilderTheme;
  /** The shop's, read once. */
  readonly country?: CountryCode | undefined;
  /** Read once. */
  readonly garment?: GarmentRules | undefined;
  /** Whether orders state the size of the whole set. Read once. */
  readonly isSizeAsked?: (() => boolean) | undefined;
  /** Called with the builder's mutable state, including on every step of a drag. Copy it to keep it. */
  readonly onChange?: (state: SetState) => void;
  /** Called with a text that is no size when its box goes away. */
  readonly onUnreadSize?: (text: string) => void;
  /** Called with the handle after mounting, and with `null` just before unmounting. */
  readonly onReady?: (handle: BuilderHandle | null) => void;
}

const TILL_CHROME = {
  brand: false,
  langSwitch: false,
  projectMenu: false,
  frames: false,
  exportButton: false,
  help: true,
};

/**
 * The border, with a shadow that covers the builder's square corners. Clipping them round instead makes a machine
 * without a graphics card mask the whole builder in every frame of a drag, which takes half the frame.
 */
const FRAME = [
  "after:pointer-events-none after:absolute after:inset-0 after:rounded-card after:border after:border-border",
  "after:shadow-[0_0_0_var(--radius-card)_var(--behind)]",
  "[--behind:var(--background)] in-[[role=dialog]]:[--behind:var(--popover)]",
].join(" ");

interface MountedBuilder {
  readonly handle: BuilderHandle;
  readonly wrapper: HTMLElement | null;
  library: TileLibrary;
}

/** The pattern builder as a React component. It fills its parent. */
export function BuilderHost(props: BuilderHostProps) {
  const { initialState, readOnly, library, lang, theme, country, garment, isSizeAsked } = props;
  const { onChange, onUnreadSize, onReady } = props;
  const element = useRef<HTMLDivElement>(null);
  const mounted = useRef<MountedBuilder>(null);
  const reportChange = useEffectEvent((state: SetState) => onChange?.(state));
  const reportUnreadSize = useEffectEvent((text: string) => onUnreadSize?.(text));
  const reportReady = useEffectEvent((handle: BuilderHandle | null) => onReady?.(handle));
  const currentOptions = useEffectEvent(() => ({
    state: initialState,
    readOnly,
    library,
    lang,
    theme,
    country,
    garment,
    isSizeAsked,
  }));

  useEffect(() => {
    if (!element.current) return undefined;
    const scope = element.current.shadowRoot ?? element.current.attachShadow({ mode: "open" });
    const filler = scope.appendChild(document.createElement("div"));
    filler.style.height = "100%";
    const options = currentOptions();
    const handle = mount(filler, {
      ...options,
      chrome: TILL_CHROME,
      onChange: (state) => reportChange(state),
      onUnreadSize: (text) => reportUnreadSize(text),
    });
    const wrapper = filler.querySelector<HTMLElement>(".tp");
    wrapper?.style.setProperty("--font-ui", getComputedStyle(document.body).fontFamily);
    mounted.current = { handle, wrapper, library: options.library };
    reportReady(handle);
    return () => {
      reportReady(null);
      mounted.current = null;
      handle.dispose();
      filler.remove();
    };
  }, []);

  // While the builder is still on the page: a number that is being typed counts only once its field is left.
  useLayoutEffect(() => () => mounted.current?.wrapper?.focus({ preventScroll: true }), []);

  useEffect(() => mounted.current?.handle.setLang(lang), [lang]);
  useEffect(() => mounted.current?.wrapper?.setAttribute("data-theme", theme), [theme]);
  useEffect(() => {
    if (!mounted.current || mounted.current.library === library) return;
    mounted.current.library = library;
    void mounted.current.handle.setLibrary(library);
  }, [library]);

  return <div ref={element} data-owns-keys="" className={`relative size-full min-h-0 overflow-hidden p-px ${FRAME}`} />;
}
