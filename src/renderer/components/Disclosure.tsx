import ChevronRight from "lucide-react/icons/chevron-right";
import { type ReactNode, useId, useState } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";

interface DisclosureProps {
  readonly icon?: ReactNode;
  readonly summary: string;
  readonly count: number;
  readonly children: ReactNode;
}

/**
 * A line with a count, which expands to show the counted items. In a wrapping row it stands beside what else is there,
 * and its items under all of it.
 */
export function Disclosure({ icon, summary, count, children }: DisclosureProps) {
  const [isOpen, setOpen] = useState(false);
  const id = useId();
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={() => setOpen(!isOpen)}
        className="flex w-fit items-center gap-tight rounded-chip font-label"
      >
        <ChevronRight
          className={cn("size-4 transition-[rotate] duration-(--motion-float)", isOpen ? "rotate-90" : "mirrored")}
        />
        {icon}
        {summary} <Latin className="text-muted-foreground">{formatNumber(count)}</Latin>
      </button>
      {isOpen && (
        <div id={id} className="basis-full pt-near">
          {children}
        </div>
      )}
    </>
  );
}
