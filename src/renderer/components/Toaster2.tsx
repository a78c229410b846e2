import { useDirection } from "@base-ui/react/direction-provider";
import CircleCheck from "lucide-react/icons/circle-check";
import Info from "lucide-react/icons/info";
import LoaderCircle from "lucide-react/icons/loader-circle";
import OctagonX from "lucide-react/icons/octagon-x";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { CSSProperties, MouseEvent } from "react";
import { Toaster, type ToasterProps } from "sonner";
import { useTheme } from "#ui/components/theme.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Mounted once, at the root. Screens show toasts with sonner's `toast`. They stand at the foot of the menu and no wider
 * than it, because nothing there is needed to go on: neither a dialog nor the buttons of a screen. A collapsed menu has no
 * room for them: `styles/base.css` says where they stand then. None hides another, such as the change to give back.
 */
export function Toaster2(props: ToasterProps) {
  const t = useStrings();
  const { theme } = useTheme();
  const direction = useDirection();
  return (
    <div className="contents" onMouseDown={keepFocus} onClick={giveFocusBack}>
      <Toaster
        theme={theme}
        dir={direction}
        position={direction === "rtl" ? "bottom-right" : "bottom-left"}
        offset={OFFSET}
        icons={ICONS}
        style={STYLE}
        closeButton
        expand
        containerAriaLabel={t.messages}
        toastOptions={{ classNames: CLASSES, closeButtonAriaLabel: t.close }}
        {...props}
      />
    </div>
  );
}

/** A press on a toast leaves the cursor where somebody types. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/**
 * After a key on a toast's button, sonner gives the focus back to what had it as soon as the button loses it. When that goes
 * with its toast, sonner would wait for the last toast, and take the focus out of whatever somebody types in then.
 */
const giveFocusBack = ({ target }: MouseEvent) => (target as HTMLElement).blur();

const OFFSET = { left: "var(--toast-inset)", right: "var(--toast-inset)", bottom: "var(--toast-foot)" };

const ICONS = {
  success: <CircleCheck className="size-4 text-success" />,
  info: <Info className="size-4 text-info" />,
  warning: <TriangleAlert className="size-4 text-warning" />,
  error: <OctagonX className="size-4" />,
  loading: <LoaderCircle className="size-4 animate-spin" />,
};

// Sonner defines variables such as --success-border itself, so `styles/base.css` aliases ours under other names.
const STYLE = {
  zIndex: "var(--toast-layer)",
  fontFamily: "var(--font-sans)",
  "--width": "var(--toast-width)",
  "--border-radius": "var(--radius-card)",
  "--normal-bg": "var(--popover)",
  "--normal-text": "var(--popover-foreground)",
  "--normal-border": "var(--border)",
  "--success-bg": "var(--success-surface)",
  "--success-text": "var(--foreground)",
  "--success-border": "var(--toast-success-border)",
  "--info-bg": "var(--info-surface)",
  "--info-text": "var(--foreground)",
  "--info-border": "var(--toast-info-border)",
  "--warning-bg": "var(--warning-surface)",
  "--warning-text": "var(--foreground)",
  "--warning-border": "var(--toast-warning-border)",
  "--error-bg": "var(--destructive-surface)",
  "--error-text": "var(--destructive)",
  "--error-border": "var(--destructive-border)",
} as CSSProperties;

const CLASSES = {
  toast: "untouched flex-wrap! items-start! gap-2.5! ps-3.5! pe-9! py-field! text-sm! shadow-float!",
  icon: "m-0! mt-0.5!",
  // A button that does not fit beside the text stands under it.
  content: "min-w-36! flex-1",
  description: "text-xs! text-inherit!",
  actionButton: "relative ms-auto! h-control! rounded-control! px-field! text-sm! after:absolute after:-inset-reach",
  closeButton: [
    "start-auto! end-1.5! top-1.5! size-7! transform-none! rounded-control! border-0! bg-transparent! text-inherit!",
    "after:absolute after:-inset-reach [&>svg]:size-4",
  ].join(" "),
};
