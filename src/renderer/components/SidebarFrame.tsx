import {
  type ComponentProps,
  createContext,
  type CSSProperties,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import { cn } from "#ui/components/cn.ts";
import { Sheet, SheetContent } from "#ui/components/Sheet.tsx";
import { useMediaQuery } from "#ui/components/useMediaQuery.ts";

interface SidebarValue {
  readonly state: "expanded" | "collapsed";
  /** In a narrow window the sidebar opens as a sheet. */
  readonly isMobile: boolean;
  readonly isSheetOpen: boolean;
  readonly setSheetOpen: (isOpen: boolean) => void;
  readonly toggleSidebar: () => void;
}

const SidebarContext = createContext<SidebarValue | null>(null);

export function useSidebar(): SidebarValue {
  const value = useContext(SidebarContext);
  if (!value) throw new Error("useSidebar must be used within a <SidebarProvider>.");
  return value;
}

interface SidebarProviderProps extends Omit<ComponentProps<"div">, "style"> {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Also takes the widths `--sidebar-width` and `--sidebar-width-icon`. */
  readonly style?: CSSProperties & Partial<Record<`--${string}`, string>>;
}

/** Lays out the sidebar beside the screen. The caller holds the `open` state. */
export function SidebarProvider({ open, onOpenChange, className, ...props }: SidebarProviderProps) {
  const isMobile = useMediaQuery("(width < 48rem)");
  const [isSheetOpen, setSheetOpen] = useState(false);
  const hasFullSidebar = open && !isMobile;
  // For the toasts, which stand outside this provider and over a full sidebar.
  useLayoutEffect(() => {
    const root = document.documentElement;
    root.toggleAttribute("data-sidebar-collapsed", !hasFullSidebar);
    return () => root.removeAttribute("data-sidebar-collapsed");
  }, [hasFullSidebar]);
  const value = useMemo(
    () => ({
      state: open ? ("expanded" as const) : ("collapsed" as const),
      isMobile,
      isSheetOpen,
      setSheetOpen,
      toggleSidebar: () => (isMobile ? setSheetOpen((isOpen) => !isOpen) : onOpenChange(!open)),
    }),
    [open, onOpenChange, isMobile, isSheetOpen],
  );
  return (
    <SidebarContext value={value}>
      <div data-slot="sidebar-wrapper" className={cn("flex h-dvh w-full", className)} {...props} />
    </SidebarContext>
  );
}

/** Indigo in both themes, with its own focus ring: the page's turquoise one would be hard to see on it. */
const SIDEBAR_SURFACE =
  "relative isolate flex h-full flex-col bg-sidebar text-sidebar-foreground [--ring:var(--sidebar-ring)] before:lattice";

interface SidebarProps extends ComponentProps<"div"> {
  /** A physical side; the shell takes it from the reading direction. */
  readonly side?: "left" | "right";
  /** Collapsing leaves a rail of icons. */
  readonly collapsible?: "icon";
}

export function Sidebar({ side = "left", collapsible = "icon", className, children, ...props }: SidebarProps) {
  const { state, isMobile, isSheetOpen, setSheetOpen } = useSidebar();
  if (isMobile) {
    return (
      <Sheet open={isSheetOpen} onOpenChange={setSheetOpen}>
        <SheetContent side={side} showCloseButton={false} className="group/sidebar w-(--sidebar-width) p-0">
          <div data-slot="sidebar" data-state="expanded" data-side={side} className={SIDEBAR_SURFACE}>
            {children}
          </div>
        </SheetContent>
      </Sheet>
    );
  }
  return (
    <div
      data-slot="sidebar"
      data-side={side}
      data-state={state}
      data-collapsible={state === "collapsed" ? collapsible : undefined}
      className={cn(
        "group/sidebar peer",
        SIDEBAR_SURFACE,
        "w-(--sidebar-width) shrink-0 transition-[width] duration-(--motion-panel) ease-(--motion-ease)",
        "data-[collapsible=icon]:w-(--sidebar-width-icon)",
        // The row begins on the right in a right-to-left page.
        "data-[side=left]:rtl:order-last data-[side=right]:ltr:order-last",
        className,
      )}
      {...props}
    >
      {children}
    </div>
  );
}
