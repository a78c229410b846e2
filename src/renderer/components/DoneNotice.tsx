import CircleCheck from "lucide-react/icons/circle-check";
import Info from "lucide-react/icons/info";
import type { ReactNode } from "react";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface DoneNoticeProps {
  readonly onDismiss: () => void;
  /** It turned out that there was nothing to do. */
  readonly isUnchanged?: boolean;
  /** Buttons before the one that dismisses the notice, such as an undo. */
  readonly actions?: ReactNode;
  readonly children: ReactNode;
}

/** Says what was just done, until it is dismissed. Belongs in a `NoticeArea`. */
export const DoneNotice = ({ onDismiss, isUnchanged = false, actions, children }: DoneNoticeProps) => (
  <Alert
    variant={isUnchanged ? "info" : "success"}
    role="presentation"
    className="items-center py-tight [&>svg]:row-span-1 [&>svg]:mt-0"
  >
    {isUnchanged ? <Info /> : <CircleCheck />}
    <div className="flex items-center gap-near">
      <div className="min-w-0 flex-1">{children}</div>
      {actions}
      <Button variant="ghost" size="sm" onClick={() => onDismiss()}>
        {useStrings().dismiss}
      </Button>
    </div>
  </Alert>
);
