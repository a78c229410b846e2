/*
 * Draws a collapsible row with a heading button, and the wrapper that gives a field its jump
 * target. The row keeps no state of its own: open comes from the parent, and a click on the
 * heading only asks for a change through onToggle. The children are mounted only while the row is
 * open, so the anchors in a closed row are not in the page, and a jump must open the row first.
 */
import ChevronRight from "lucide-react/icons/chevron-right";
import CircleAlert from "lucide-react/icons/circle-alert";
import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { RequiredMark } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { garmentFieldAnchorId } from "#ui/features/garment-form/field-anchors.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * GarmentForm spreads the result of rows.stateOf into its rows in this shape, so a row need not
 * know its own key.
 */
export interface RowState {
  readonly open: boolean;
  readonly onToggle: () => void;
}

interface GroupRowProps extends RowState {
  readonly title: string;
  readonly required?: boolean | undefined;
  readonly summary: string;
  /**
   * Checked against undefined, so an amount of 0 is still drawn.
   */
  readonly amount?: ReactNode;
  /** How many of its issues stop the garment from being saved. */
  readonly blocking?: number | undefined;
  /**
   * Without it the row has no clear button.
   */
  readonly onClear?: (() => void) | undefined;
  readonly children: ReactNode;
}

/** A row of the form. Closed, it still shows its values, its amount and how much is wrong in it. */
export function GroupRow(props: GroupRowProps) {
  // Any count above 0 colours the border and the title and adds the badge. A missing count is
  // treated as 0.
  const { title, required, summary, amount, blocking = 0, open, onToggle, onClear, children } = props;
  const t = useStrings();
  // A tabIndex of -1 lets code focus the section without making it a tab stop. The clear button
  // stands beside the heading button, because HTML does not allow one button inside another, and
  // so a click on it does not toggle the row.
  return (
    <section
      aria-label={title}
      tabIndex={-1}
      className={cn("rounded-card border bg-card outline-none", blocking > 0 && "border-destructive")}
    >
      <div className="flex items-center">
        <button
          type="button"
          aria-expanded={open}
          className="flex h-10 min-w-0 flex-1 items-center gap-near rounded-card px-3.5 text-start"
          onClick={onToggle}
        >
          <span aria-hidden className="shrink-0 text-muted-foreground mirrored">
            <ChevronRight className={cn("size-4 transition-[rotate] duration-(--motion-float)", open && "rotate-90")} />
          </span>
          <span className={cn("truncate font-title", blocking > 0 && "text-destructive")}>
            <bdi>{title}</bdi>
            {required && <RequiredMark />}
          </span>
          {blocking > 0 && (
            <Badge variant="destructive">
              <CircleAlert />
              <Latin>{formatNumber(blocking)}</Latin> {t.orderIssuesToFix}
            </Badge>
          )}
          <span className="flex min-w-0 flex-1 justify-end text-xs text-muted-foreground">
            <bdi className="truncate">{summary}</bdi>
          </span>
          {amount !== undefined && <span className="shrink-0 font-title whitespace-nowrap">{amount}</span>}
        </button>
        {onClear && (
          <Button
            variant="ghost"
            size="xs"
            className="me-near"
            aria-label={`${title} — ${t.orderClearRow}`}
            onClick={onClear}
          >
            {t.orderClearRow}
          </Button>
        )}
      </div>
      {open && (
        <div className="flex flex-wrap items-start gap-x-group gap-y-field px-3.5 pt-0.5 pb-3.5">{children}</div>
      )}
    </section>
  );
}

interface FieldAnchorProps {
  /**
   * The element's id is made from this by garmentFieldAnchorId, so a jump must build its target
   * with the same function.
   */
  readonly fieldId: string;
  /**
   * Class names, not a measure: the trial row also passes its grid and gap this way.
   */
  readonly width: string;
  readonly children: ReactNode;
}

/** What a jump to a field scrolls to. */
export const FieldAnchor = ({ fieldId, width, children }: FieldAnchorProps) => (
  <div id={garmentFieldAnchorId(fieldId)} tabIndex={-1} className={cn("max-w-full outline-none", width)}>
    {children}
  </div>
);
