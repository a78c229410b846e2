/*
 * Draws two alerts for the garment form: one for issues in the answers, one for notices about a
 * profile. Both turn their list into numbered `Remark` lines, with the text from `issueText` or
 * `noticeText`, and both vanish when the list is empty. They hold no list of their own: a press
 * goes to the parent through a callback, and a line goes away when the parent passes a list
 * without it.
 */
import CircleAlert from "lucide-react/icons/circle-alert";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useMeasurementStyle } from "#ui/components/country.ts";
import { issueText, noticeText } from "#ui/features/garment-form/issues.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface IssueSummaryProps {
  readonly issues: readonly GarmentIssue[];
  readonly onGoToIssue: (issue: GarmentIssue) => void;
  /** For an answer that has no place on the form any more. */
  readonly onTakeOff: (issue: GarmentIssue) => void;
  /**
   * Holds back taking an answer off, which changes the garment. Going to an issue stays possible.
   */
  readonly disabled: boolean;
}

export function IssueSummary({ issues, onGoToIssue, onTakeOff, disabled }: IssueSummaryProps) {
  const t = useStrings();
  const style = useMeasurementStyle();
  // Must stay below the hooks: React needs the same hooks in every render, also when the list
  // becomes empty.
  if (issues.length === 0) return null;
  return (
    <Alert variant="destructive" role="status">
      <CircleAlert />
      <AlertTitle>{t.orderIssuesHeading}</AlertTitle>
      <ul>
        {issues.map((issue, index) => {
          // Such an answer has no field to go to, so the button takes it off and the line itself
          // carries the field's id as the target of a jump.
          const isLost = issue.code === "no_longer_taken";
          return (
            <Remark
              key={`${issue.fieldId} ${issue.code} ${issue.optionId}`}
              number={index + 1}
              text={issueText(issue, t, style)}
              lostFieldId={isLost ? issue.fieldId : undefined}
              action={isLost ? t.orderTakeOff : t.orderGoToIssue}
              disabled={isLost && disabled}
              onAction={() => (isLost ? onTakeOff(issue) : onGoToIssue(issue))}
            />
          );
        })}
      </ul>
    </Alert>
  );
}

interface ProfileNoticeSummaryProps {
  readonly notices: readonly ProfileNotice[];
  /**
   * A notice about a field outside this set keeps its text but gets no button.
   */
  readonly jumpableFieldIds: ReadonlySet<string>;
  readonly onGoToField: (fieldId: string) => void;
  /**
   * Dismisses the whole list at once, not a single notice.
   */
  readonly onDismiss: () => void;
}

export function ProfileNoticeSummary({ notices, jumpableFieldIds, onGoToField, onDismiss }: ProfileNoticeSummaryProps) {
  const t = useStrings();
  const style = useMeasurementStyle();
  if (notices.length === 0) return null;
  return (
    <Alert variant="warning" role="status">
      <TriangleAlert />
      <AlertTitle>{t.profileNoticesHeading}</AlertTitle>
      <ul>
        {notices.map((notice, index) => (
          <Remark
            key={`${notice.fieldId} ${notice.code} ${notice.optionId}`}
            number={index + 1}
            text={noticeText(notice, t, style)}
            action={t.profileNoticeGoTo}
            onAction={jumpableFieldIds.has(notice.fieldId) ? () => onGoToField(notice.fieldId) : undefined}
          />
        ))}
      </ul>
      <Button variant="outline" size="sm" className="mt-near justify-self-start" onClick={() => onDismiss()}>
        {t.dismiss}
      </Button>
    </Alert>
  );
}

interface RemarkProps {
  /** Tells its button from others in its accessible name: two questions without a label have the same text. */
  readonly number: number;
  readonly text: string;
  readonly action: string;
  /**
   * Without it the line is text alone.
   */
  readonly onAction: (() => void) | undefined;
  readonly disabled?: boolean;
  /** The field whose answer can only be taken off here. A jump to it leads to this line. */
  readonly lostFieldId?: string | undefined;
}

/**
 * An undefined `lostFieldId` leaves the attribute off the line. `focusField` looks for that
 * attribute first, so it stops here for a lost answer and goes to the field's own anchor
 * otherwise.
 */
const Remark = ({ number, text, action, onAction, disabled, lostFieldId }: RemarkProps) => (
  <li className="flex items-baseline gap-near" data-lost-answer={lostFieldId}>
    <span className="min-w-0 wrap-anywhere">{text}</span>
    {onAction && (
      // The lines are too close together for a larger touch target.
      <Button
        variant="link"
        size="xs"
        className="after:inset-y-0"
        aria-label={`${action} ${number}: ${text}`}
        disabled={disabled}
        onClick={onAction}
      >
        {action}
      </Button>
    )}
  </li>
);
