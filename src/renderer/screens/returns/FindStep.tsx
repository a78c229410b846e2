import Phone from "lucide-react/icons/phone";
import ReceiptText from "lucide-react/icons/receipt-text";
import Tag from "lucide-react/icons/tag";
import WifiOff from "lucide-react/icons/wifi-off";
import { type FormEvent, useRef, useState } from "react";
import type { GoodsSale } from "#shared/business/returns/return-record.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { selectUnlessCovered } from "#ui/components/focus/modal-focus.tsx";
import { SectionHeading } from "#ui/components/SectionHeading.tsx";
import { Skeleton } from "#ui/components/Skeleton.tsx";
import { useTillRefusal } from "#ui/features/fiscal/fiscal-hooks.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { type FindAnswer, findForReturn } from "#ui/screens/returns/find-sale.ts";
import { PhoneResults, TagResults } from "#ui/screens/returns/FindResults.tsx";
import { Notice, ScanBox } from "#ui/screens/returns/pieces.tsx";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface FindStepProps {
  readonly shop: ReturnsShop;
  readonly onOpen: (orderId: string) => void;
  readonly onUnlinked: () => void;
}

const HINTS = [
  [ReceiptText, "retHintReceipt"],
  [Tag, "retHintTag"],
  [Phone, "retHintPhone"],
] as const;

export function FindStep({ shop, onOpen, onUnlinked }: FindStepProps) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const { branch, online } = shop;
  const unlinkedObstacle = useTillRefusal() ?? (online ? undefined : t.urOffline);
  const box = useRef<HTMLInputElement>(null);
  const [term, setTerm] = useState("");
  const [answer, setAnswer] = useState<FindAnswer>();
  const finding = useTask((failure) => errorText(renderError(failure, t)));

  const find = (look: () => Promise<FindAnswer>) =>
    void finding.run(async () => {
      setAnswer(undefined);
      const found = await look();
      if (found.kind === "open") {
        onOpen(found.orderId);
        return;
      }
      setAnswer(found);
      // The next scan replaces the term.
      selectUnlessCovered(box.current);
    });

  function submit(event: FormEvent) {
    event.preventDefault();
    const typed = term.trim();
    if (typed) find(() => findForReturn({ database, branch, online, deviceId: terminal.deviceId }, typed, t));
  }

  /** Head office also lists sales that have not reached this till. */
  const openSale = ({ orderId, ticket }: GoodsSale) =>
    find(async () =>
      (await database.orders.get(orderId))
        ? { kind: "open", orderId }
        : { kind: "message", tone: "warning", text: fill(t.retOtherTill, { code: ticket }) },
    );

  return (
    <div className="mx-auto grid w-full max-w-200 gap-group">
      <SectionHeading title={t.retFindHeading} intro={t.retFindSub} />
      <form noValidate className="flex items-center gap-near" onSubmit={submit}>
        <ScanBox
          ref={box}
          className="flex-1"
          aria-label={t.retScanLabel}
          placeholder={t.retScanLabel}
          value={term}
          onValueChange={setTerm}
        />
        <Button type="submit" className="h-target px-6" disabled={finding.isBusy || !term.trim()}>
          {t.retFindBtn}
        </Button>
      </form>
      {finding.isBusy && (
        <div role="status" className="late grid gap-near text-muted-foreground">
          {t.retLoadingTicket}
          <Skeleton />
          <Skeleton className="w-2/3" />
        </div>
      )}
      <ErrorRegion error={finding.error} />
      {answer?.kind === "message" && <Notice tone={answer.tone}>{answer.text}</Notice>}
      {answer?.kind === "phone" && <PhoneResults shop={shop} result={answer.result} onOpen={onOpen} />}
      {answer?.kind === "tag" && <TagResults shop={shop} answer={answer} onOpen={openSale} />}
      <ul className="grid grid-cols-3 gap-field">
        {HINTS.map(([Icon, key]) => (
          <li key={key} className="flex gap-near rounded-card bg-muted p-field text-muted-foreground">
            <Icon className="mt-1 size-4.5 shrink-0" />
            {t[key]}
          </li>
        ))}
      </ul>
      <p className="flex flex-wrap items-center gap-field border-t pt-group text-muted-foreground">
        {t.urEntryHint}
        <Button variant="outline" disabled={unlinkedObstacle !== undefined} onClick={onUnlinked}>
          {!online && <WifiOff />}
          {t.urEntry}
        </Button>
        {unlinkedObstacle && <span className="text-xs">{unlinkedObstacle}</span>}
      </p>
    </div>
  );
}
