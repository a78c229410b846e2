import { type ComponentProps, type ReactNode, useEffect, useRef } from "react";
import { cn } from "#ui/components/cn.ts";
import { focusUnlessCovered } from "#ui/components/focus/modal-focus.tsx";
import { useKeptFocus } from "#ui/components/focus/useKeptFocus.ts";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The layout of every screen in the shell: a fixed header above a scrolling body. */
export function Screen({ className, ...props }: ComponentProps<"div">) {
  return (
    <div {...props} ref={useKeptFocus()} data-slot="screen" className={cn("flex h-full min-h-0 flex-col", className)} />
  );
}

/** `children` are the screen's actions, at the end of the line, or under a title that they would leave no room for. */
export function ScreenHeader({ title, children }: { readonly title: ReactNode; readonly children?: ReactNode }) {
  return (
    <header
      data-slot="screen-header"
      className="flex min-h-header shrink-0 flex-wrap items-center gap-x-group border-b bg-card py-tight ps-screen pe-group"
    >
      <h1 className="min-w-36 flex-1 truncate text-xl font-title">{title}</h1>
      {children && <div className="ms-auto flex shrink-0 items-center gap-near">{children}</div>}
    </header>
  );
}

export function ScreenBody({ className, ...props }: ComponentProps<"div">) {
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => scrollStop(body.current), []);
  // Focuses the body, so that arrow keys scroll at once. Not when the header has buttons, which Tab would then skip.
  useEffect(() => {
    const screen = body.current?.parentElement;
    const hasActions = screen?.querySelector("header :is(a, button)");
    if (!hasActions && !screen?.contains(document.activeElement)) focusUnlessCovered(body.current);
  }, []);
  return (
    <div
      ref={body}
      tabIndex={-1}
      data-slot="screen-body"
      // `relative`, because otherwise screen-reader texts far down the body would make the whole window scroll. Sticky
      // things inside keep its padding as a distance, so they stand at the top with `-top-group`, and what gets the focus
      // stops below them. The scrollbar has its room from the start, or its appearance would rewrap what is on the screen.
      className={cn(
        "relative min-h-0 flex-1 scroll-pt-12 overflow-y-auto pt-group pb-screen ps-screen pe-group outline-none [scrollbar-gutter:stable]",
        className,
      )}
      {...props}
    />
  );
}

/**
 * For notices that come by themselves, such as what was just done. They stand at the foot of the screen: over its body they
 * would push down what is about to be pressed. In the markup they come first, so Shift+Tab leads to them from the search.
 */
export const NoticeArea = ({ children }: { readonly children: ReactNode }) => (
  <div
    role="status"
    data-slot="notices"
    className="order-last grid max-h-1/2 shrink-0 gap-near overflow-y-auto border-t bg-card py-near ps-screen pe-group [scrollbar-gutter:stable] empty:hidden"
  >
    {children}
  </div>
);

interface BelowProps {
  /** Whether something above is still being read. */
  readonly isWaiting: boolean;
  readonly children: ReactNode;
}

/** What stands below is read at once, but appears with what is above it, which would push it down under the pointer. */
export const Below = ({ isWaiting, children }: BelowProps) => (
  <div hidden={isWaiting} className="contents">
    {children}
  </div>
);

export function ScreenLoading() {
  const t = useStrings();
  return (
    <p role="status" className="late p-screen text-muted-foreground">
      {t.loading}
    </p>
  );
}
