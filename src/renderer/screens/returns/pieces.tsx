import OctagonX from "lucide-react/icons/octagon-x";
import ScanBarcode from "lucide-react/icons/scan-barcode";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ComponentProps, ReactNode, RefObject } from "react";
import type { WindowVerdict } from "#shared/business/returns/return-window.ts";
import type { Money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { useFirstFocus } from "#ui/components/focus/modal-focus.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { SCAN_BOX } from "#ui/components/scans.ts";
import {
  SEARCH_HINT_PADDING,
  SEARCH_SHORTCUT,
  SearchShortcutHint,
  useSearchShortcut,
} from "#ui/components/search-shortcut.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

export function WindowChip({ verdict, label }: { readonly verdict: WindowVerdict; readonly label?: string }) {
  const text = windowText(verdict, useStrings());
  return <Badge variant={verdict.within ? "success" : "warning"}>{label ? `${label} · ${text}` : text}</Badge>;
}

function windowText({ daysSince: d, windowDays: w, within }: WindowVerdict, t: Strings): string {
  if (w === undefined) return fill(t.retDayAny, { d });
  return fill(within ? t.retDayOf : t.retPastWindow, { d, w });
}

/** A positive difference means that the customer pays more. */
export function PriceDifference({ difference }: { readonly difference: Money }) {
  const t = useStrings();
  if (difference.amount === 0) return <span className="whitespace-nowrap font-title">{t.retSamePrice}</span>;
  return <MoneyText sign={difference.amount > 0 ? "+" : undefined} money={difference} />;
}

interface NoticeProps extends Pick<ComponentProps<typeof Alert>, "role"> {
  readonly tone?: "warning" | "destructive";
  /** A button at the end of the line. */
  readonly action?: ReactNode;
  readonly children: ReactNode;
}

export const Notice = ({ tone = "warning", role, action, children }: NoticeProps) => (
  <Alert variant={tone} role={role} className={action ? "items-center [&>svg]:row-span-1 [&>svg]:mt-0" : undefined}>
    {tone === "warning" ? <TriangleAlert /> : <OctagonX />}
    <div className="flex items-center justify-between gap-field">
      <div>{children}</div>
      {action}
    </div>
  </Alert>
);

interface ScanBoxProps extends Omit<ComponentProps<typeof Input>, "ref" | "value"> {
  readonly ref: RefObject<HTMLInputElement | null>;
  readonly value: string;
}

/** The scan box of its page or dialog. It starts with the focus, and the search shortcut leads back to it. */
export function ScanBox({ className, ...props }: ScanBoxProps) {
  useFirstFocus(props.ref);
  useSearchShortcut(props.ref, { passThroughWhenFocused: false });
  const isEmpty = props.value === "";
  return (
    <div className={cn("relative", className)}>
      <ScanBarcode className="pointer-events-none absolute inset-y-0 start-3 my-auto size-4.5 text-muted-foreground" />
      <Input
        {...SCAN_BOX}
        autoComplete="off"
        spellCheck={false}
        aria-keyshortcuts={SEARCH_SHORTCUT.ariaKeyShortcuts}
        dir={isEmpty ? undefined : "ltr"}
        className={cn("h-target px-10", isEmpty && SEARCH_HINT_PADDING)}
        {...props}
      />
      <SearchShortcutHint visible={isEmpty} />
    </div>
  );
}
