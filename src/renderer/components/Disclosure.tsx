import ChevronRight from "lucide-react/icons/chevron-right";
import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Latin } from "#ui/components/Latin.tsx";

/** A line with a count, which expands to show the counted items. Collapsed by default. */
export const Disclosure = ({
  icon,
  summary,
  count,
  children,
}: {
  readonly icon?: ReactNode;
  readonly summary: string;
  readonly count: number;
  readonly children: ReactNode;
}) => (
  <details className="group/disclosure">
    <summary className="flex w-fit list-none items-center gap-tight rounded-chip font-label">
      <span className="mirrored">
        <ChevronRight className="size-4 transition-[rotate] duration-(--motion-float) group-open/disclosure:rotate-90" />
      </span>
      {icon}
      {summary} <Latin className="text-muted-foreground">{formatNumber(count)}</Latin>
    </summary>
    <div className="pt-near">{children}</div>
  </details>
);
