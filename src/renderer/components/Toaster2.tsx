import { useDirection } from "@base-ui/react/direction-provider";
import CircleCheck from "lucide-react/icons/circle-check";
import Info from "lucide-react/icons/info";
import LoaderCircle from "lucide-react/icons/loader-circle";
import OctagonX from "lucide-react/icons/octagon-x";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { CSSProperties } from "react";
import { Toaster, type ToasterProps } from "sonner";
import { useTheme } from "#ui/components/theme.tsx";

/** Mounted once, at the root. Screens show toasts with sonner's `toast`. */
export function Toaster2(props: ToasterProps) {
  const { theme } = useTheme();
  return (
    <Toaster theme={theme} dir={useDirection()} icons={ICONS} style={COLOURS} toastOptions={TOAST_OPTIONS} {...props} />
  );
}

const ICONS = {
  success: <CircleCheck className="size-4 text-success" />,
  info: <Info className="size-4 text-info" />,
  warning: <TriangleAlert className="size-4 text-warning" />,
  error: <OctagonX className="size-4" />,
  loading: <LoaderCircle className="size-4 animate-spin" />,
};

// Sonner defines variables such as --success-border itself, so `styles/base.css` aliases ours under other names.
const COLOURS = {
  fontFamily: "var(--font-sans)",
  "--width": "24rem",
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

const TOAST_OPTIONS = {
  classNames: {
    toast: "gap-2.5! px-3.5! py-field! text-sm! shadow-float!",
    icon: "m-0!",
    description: "text-xs! text-inherit!",
    actionButton: "relative h-control! rounded-control! px-field! text-sm! after:absolute after:-inset-reach",
  },
};
