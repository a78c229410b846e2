import ChevronRight from "lucide-react/icons/chevron-right";
import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface CollapsibleSectionProps {
  readonly id: string;
  readonly heading: string;
  readonly count?: number | undefined;
  readonly summary?: ReactNode;
  /** Shown in both states. Pass none to hide them while the section is closed. */
  readonly actions?: ReactNode;
  readonly open: boolean;
  readonly onToggle: () => void;
  readonly showLabel?: string;
  readonly hideLabel?: string;
  readonly children: ReactNode;
}

/** A card that collapses to one line, which still shows its count and summary. */
export function CollapsibleSection({
  id,
  heading,
  count,
  summary,
  actions,
  open,
  onToggle,
  showLabel,
  hideLabel,
  children,
}: CollapsibleSectionProps) {
  const t = useStrings();
  const toggleLabel = open ? (hideLabel ?? t.shelvesSectionHide) : (showLabel ?? t.shelvesSectionShow);
  const headingId = `${id}-heading`;
  const bodyId = `${id}-body`;
  return (
    <section id={id} aria-labelledby={headingId} className="rounded-card border bg-card text-card-foreground">
      <div className="relative flex min-h-row flex-wrap items-center gap-near px-group py-tight">
        <button
          type="button"
          aria-expanded={open}
          aria-controls={open ? bodyId : undefined}
          aria-label={`${heading} — ${toggleLabel}`}
          onClick={onToggle}
          // The button covers the whole line; the actions are stacked above it.
          className="absolute inset-0 rounded-card"
        />
        <ChevronRight
          aria-hidden
          className={cn(
            "pointer-events-none size-4 shrink-0 transition-[rotate] duration-(--motion-float)",
            open ? "rotate-90" : "mirrored",
          )}
        />
        <h2 id={headingId} className="pointer-events-none text-sm font-title">
          {heading}
        </h2>
        {count !== undefined && (
          <Badge variant="secondary" className="pointer-events-none">
            <Latin>{formatNumber(count)}</Latin>
          </Badge>
        )}
        {summary !== undefined && (
          <div className="pointer-events-none min-w-0 flex-1 truncate text-xs text-muted-foreground">{summary}</div>
        )}
        {actions !== undefined && (
          <div className="relative ms-auto flex flex-wrap items-center justify-end gap-near">{actions}</div>
        )}
      </div>
      {open && (
        <div id={bodyId} className="border-t p-group">
          {children}
        </div>
      )}
    </section>
  );
}
