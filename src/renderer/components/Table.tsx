import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";
import { scrollStop } from "#ui/components/scroll-stop.ts";

/** Scrolls inside its container with a sticky header. Give the container a height. */
export function Table({ className, ...props }: ComponentProps<"table">) {
  return (
    <div
      data-slot="table-container"
      ref={scrollStop}
      className="relative max-h-full w-full overflow-auto overscroll-contain"
    >
      <table
        data-slot="table"
        className={cn("w-full border-separate border-spacing-0 text-sm", className)}
        {...props}
      />
    </div>
  );
}

/**
 * Scrolls with its screen, while its head stays under the screen's title. Only in a very narrow window does it scroll
 * sideways, in a box of its own, which its head cannot leave.
 */
export function PageTable({ className, ...props }: ComponentProps<"table">) {
  return (
    <div className="@container">
      <div data-slot="table-container" ref={scrollStop} className="@max-2xl:overflow-x-auto">
        <table
          data-slot="table"
          className={cn(
            "w-full border-separate border-spacing-0 text-sm *:data-[slot=table-header]:-top-group [&_td]:py-0.5",
            className,
          )}
          {...props}
        />
      </div>
    </div>
  );
}

export function TableHeader({ className, ...props }: ComponentProps<"thead">) {
  return <thead data-slot="table-header" className={cn("sticky top-0 z-10 bg-card", className)} {...props} />;
}

export function TableBody(props: ComponentProps<"tbody">) {
  return <tbody data-slot="table-body" {...props} />;
}

/** `data-state="selected"` marks the chosen row. */
export function TableRow({ className, ...props }: ComponentProps<"tr">) {
  return (
    <tr
      data-slot="table-row"
      className={cn("last:[--row-line:0px] in-[tbody]:hover:bg-accent data-[state=selected]:bg-selected", className)}
      {...props}
    />
  );
}

/** Give numeric columns `text-right` in every language, so that their digits line up. */
export function TableHead({ className, ...props }: ComponentProps<"th">) {
  return (
    <th
      data-slot="table-head"
      className={cn(
        "h-8.5 border-b px-field text-start text-xs font-label whitespace-nowrap text-muted-foreground",
        className,
      )}
      {...props}
    />
  );
}

/**
 * The last row removes the line through `--row-line`. With a selector like `tr:last-child td`, the browser would restyle
 * every cell whenever a dialog is added to or removed from the end of the page.
 */
export function TableCell({ className, ...props }: ComponentProps<"td">) {
  return (
    <td
      data-slot="table-cell"
      className={cn("h-row-dense border-b-[length:var(--row-line,1px)] px-field py-tight", className)}
      {...props}
    />
  );
}
