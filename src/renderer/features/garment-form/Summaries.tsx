import CircleAlert from "lucide-react/icons/circle-alert";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { issueText, noticeText } from "#ui/features/garment-form/issues.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface IssueSummaryProps {
  readonly issues: readonly GarmentIssue[];
  readonly onGoToIssue: (issue: GarmentIssue) => void;
}

export function IssueSummary({ issues, onGoToIssue }: IssueSummaryProps) {
  const t = useStrings();
  if (issues.length === 0) return null;
  return (
    <Alert variant="destructive" role="status">
      <CircleAlert />
      <AlertTitle>{t.orderIssuesHeading}</AlertTitle>
      <ul>
        {issues.map((issue) => (
          <Remark
            key={`${issue.fieldId} ${issue.code} ${issue.optionId}`}
            text={issueText(issue, t)}
            jumpLabel={t.orderGoToIssue}
            onJump={() => onGoToIssue(issue)}
          />
        ))}
      </ul>
    </Alert>
  );
}

interface ProfileNoticeSummaryProps {
  readonly notices: readonly ProfileNotice[];
  readonly jumpableFieldIds: ReadonlySet<string>;
  readonly onGoToField: (fieldId: string) => void;
  readonly onDismiss: () => void;
}

export function ProfileNoticeSummary({ notices, jumpableFieldIds, onGoToField, onDismiss }: ProfileNoticeSummaryProps) {
  const t = useStrings();
  if (notices.length === 0) return null;
  return (
    <Alert variant="warning" role="status">
      <TriangleAlert />
      <AlertTitle>{t.profileNoticesHeading}</AlertTitle>
      <ul>
        {notices.map((notice) => (
          <Remark
            key={`${notice.fieldId} ${notice.code} ${notice.optionId}`}
            text={noticeText(notice, t)}
            jumpLabel={t.profileNoticeGoTo}
            onJump={jumpableFieldIds.has(notice.fieldId) ? () => onGoToField(notice.fieldId) : undefined}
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
  readonly text: string;
  readonly jumpLabel: string;
  readonly onJump: (() => void) | undefined;
}

const Remark = ({ text, jumpLabel, onJump }: RemarkProps) => (
  <li className="flex items-baseline gap-near">
    <span className="min-w-0 wrap-anywhere">{text}</span>
    {onJump && (
      // The lines are too close together for a larger touch target.
      <Button variant="link" size="xs" className="after:inset-y-0" onClick={onJump}>
        {jumpLabel}
      </Button>
    )}
  </li>
);
