/*
 * Collects a reason, an optional note and, if needed, another person's credentials, and turns them
 * into one stock approval. `submit` checks that the form is complete, lets `findApprover` settle
 * who approves, and passes the result to `onApprove`. Problems with the form or the approver live
 * in `problem`, while failures of the write come from `useStockWrite`; both share one error place,
 * where the write error wins. The controls are locked during an attempt and stay locked after a
 * success, until the owner removes the dialog.
 */
import WifiOff from "lucide-react/icons/wifi-off";
import { useEffect, useRef, useState } from "react";
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { MAX_STOCK_NOTE_LENGTH, STOCK_OVERRIDE_REASONS } from "#shared/constants/stock.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Button } from "#ui/components/Button.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { RadioGroup, RadioGroupItem } from "#ui/components/RadioGroup.tsx";
import { GoodsDialog } from "#ui/features/goods/GoodsDialog.tsx";
import { leftOf } from "#ui/features/goods/line-texts.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useStockWrite } from "#ui/features/goods/useStockWrite.ts";
import { type ApprovalReason, approvalReasonLabel } from "#ui/features/stock-approval/approval-reasons.ts";
import { type ApproverAnswer, verifyApprover } from "#ui/features/stock-approval/verify-approver.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

/** A goods line, a garment's cloth or an exchange piece. */
interface LineToApprove {
  readonly variantId: string;
  /**
   * If empty, the dialog is headed by the `sku`, or by the `variantId` when that is missing too.
   */
  readonly title: string;
  readonly sku?: string | undefined;
  readonly variantLabel?: string | undefined;
  readonly unit: ProductUnit;
  readonly onHand?: number | null | undefined;
  /** The quantity of this variant on the whole order, which the approval will cover. */
  readonly onTicket: number;
}

interface GoodsApprovalDialogProps {
  readonly line: LineToApprove;
  /** Stores the approval. Stop rendering the dialog when it has succeeded. */
  readonly onApprove: (approval: StockOverride) => Promise<unknown>;
  readonly onClose: () => void;
}

/**
 * Adds the one problem that is found without asking for an approver: no reason has been chosen.
 */
type Problem = Exclude<ApproverAnswer, { ok: true }> | { readonly reason: "reason" };

/**
 * Lets a sale go beyond the stock of the active store. A user who may adjust stock approves in their own name; anybody
 * else needs such a person's username and password.
 */
export function GoodsApprovalDialog({ line, onApprove, onClose }: GoodsApprovalDialogProps) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const { session, roleConfigs, can } = useSession();
  const signedIn = useActor()();
  // Decides the whole form: with the right to adjust stock there are no credential boxes, and the
  // texts name the signed-in user.
  const asksCredentials = !can("inventory.adjust");

  const [username, setUsername] = useState("");
  const [password, setPassword] = useState("");
  const [reason, setReason] = useState<ApprovalReason | null>(null);
  const [note, setNote] = useState("");
  const [problem, setProblem] = useState<Problem>();
  // Stays true after a success, so the approval cannot be sent a second time in the moment before
  // the dialog disappears.
  const [isApproved, setApproved] = useState(false);
  const passwordBox = useRef<HTMLInputElement>(null);
  const write = useStockWrite("an approval could not be recorded", { variantId: line.variantId });
  const isSaving = write.isBusy || isApproved;

  // In an effect, because the box is disabled until the end of the attempt has been rendered.
  const [attempts, setAttempts] = useState(0);
  // The count starts at 0, so opening the dialog leaves the focus on the username. A count and not
  // a flag, because a second refusal must move the focus again. Without credentials there is no
  // password box, and nothing happens.
  useEffect(() => {
    if (attempts > 0) passwordBox.current?.focus();
  }, [attempts]);

  // Gives both ways of approving the same answer, so that `submit` need not tell them apart.
  function findApprover(): Promise<ApproverAnswer> {
    if (!asksCredentials) return Promise.resolve({ ok: true, ...signedIn });
    const { brandId = "" } = terminal;
    const store = { id: session?.activeStoreId ?? "", brandId };
    // The store goes along because an approver must have the right at this branch and not just at
    // some other.
    return verifyApprover({ database, brandId, store, roleConfigs, username, password });
  }

  // An incomplete form returns early and keeps the typed password. After a real attempt the
  // password is emptied, whereas username, reason and note stay for another try.
  async function submit() {
    write.forgetError();
    // A missing reason is reported before missing credentials, so with everything empty the user
    // is told about the reason first. The username is trimmed for this check but the password is
    // not, because spaces may belong to it.
    if (!reason || (asksCredentials && !(username.trim() && password))) {
      setProblem(reason ? { ok: false, reason: "credentials" } : { reason: "reason" });
      return;
    }
    setProblem(undefined);
    // A note of blanks alone leaves out the `note` key, and " two rolls " is stored as "two
    // rolls". The quantity is that of the whole order, so an order with 3 and 2 of the variant is
    // approved for 5.
    const detail = { reason, ...(note.trim() && { note: note.trim() }), quantity: line.onTicket };
    await write.run(async () => {
      const approver = await findApprover();
      // A refusal is an answer and not a failed write, so it is shown through `problem` and
      // returns without throwing. Nothing is stored.
      if (!approver.ok) {
        setProblem(approver);
        return;
      }
      await onApprove({ approvedById: approver.userId, approvedByName: approver.name, ...detail });
      // Reached only once `onApprove` has resolved. If it rejects, this is skipped and the form
      // can be used again.
      setApproved(true);
    });
    setPassword("");
    // Raised only after the run has ended; the effect above then focuses the emptied password box.
    setAttempts(attempts + 1);
  }

  const here = <QuantityText quantity={leftOf(line.onHand)} unit={line.unit} />;
  const ticket = <QuantityText quantity={line.onTicket} unit={line.unit} />;
  const name = <bdi className="font-title">{signedIn.name}</bdi>;
  // Marks both credential boxes, because a refusal does not say which of them was wrong. A missing
  // reason marks the radio buttons instead.
  const isRefused = problem !== undefined && problem.reason !== "reason";
  return (
    <GoodsDialog
      title={[line.title || line.sku || line.variantId, line.variantLabel].filter(Boolean).join(" · ")}
      description={
        <>
          {asksCredentials ? t.approvalTitle : t.approvalSelfTitle} · {fillNodes(t.approvalVersus, { here, ticket })}
        </>
      }
      className="sm:max-w-120"
      isSaving={isSaving}
      error={write.error ?? (problem && problemText(problem, t))}
      onSubmit={() => void submit()}
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" disabled={isSaving} onClick={onClose}>
            {t.approvalKeepBlocked}
          </Button>
          <Button type="submit" disabled={isSaving}>
            {asksCredentials ? t.approvalConfirm : fill(t.approvalApproveAs, { name: signedIn.name })}
          </Button>
        </>
      }
    >
      <p>{fillNodes(asksCredentials ? t.approvalBody : t.approvalSelfBody, { qty: here, name })}</p>
      {asksCredentials && (
        <div className="grid grid-cols-2 gap-field">
          <Field label={t.username} required>
            <Input
              dir="ltr"
              autoFocus
              autoComplete="off"
              autoCapitalize="none"
              spellCheck={false}
              aria-invalid={isRefused}
              disabled={isSaving}
              value={username}
              onChange={(event) => setUsername(event.currentTarget.value)}
            />
          </Field>
          <Field label={t.password} required>
            <Input
              ref={passwordBox}
              type="password"
              autoComplete="off"
              aria-invalid={isRefused}
              disabled={isSaving}
              value={password}
              onChange={(event) => setPassword(event.currentTarget.value)}
            />
          </Field>
        </div>
      )}
      <FieldGroup label={t.approvalReason} required>
        <RadioGroup
          aria-label={t.approvalReason}
          className="gap-tight"
          disabled={isSaving}
          value={reason}
          onValueChange={(chosen) => {
            setReason(chosen as ApprovalReason);
            // Choosing a reason answers only the complaint about a missing one. A refusal of the
            // credentials stays visible until the next attempt.
            if (problem?.reason === "reason") setProblem(undefined);
          }}
        >
          {STOCK_OVERRIDE_REASONS.map((code) => (
            <label
              key={code}
              className="flex min-h-button items-center gap-near rounded-control border px-field has-data-checked:border-primary has-data-checked:bg-selected"
            >
              <RadioGroupItem value={code} aria-invalid={problem?.reason === "reason"} />
              {approvalReasonLabel(code, t)}
            </label>
          ))}
        </RadioGroup>
      </FieldGroup>
      <Field label={t.approvalNote}>
        <Input
          maxLength={MAX_STOCK_NOTE_LENGTH}
          disabled={isSaving}
          value={note}
          onChange={(event) => setNote(event.currentTarget.value)}
        />
      </Field>
      {asksCredentials && (
        <p className="flex items-center gap-tight text-xs text-muted-foreground">
          <WifiOff className="size-4" />
          {t.approvalWorksOffline}
        </p>
      )}
    </GoodsDialog>
  );
}

/**
 * "cannot" is the one answer that carries a name: the person was recognised but may not approve.
 * Other refusals share one text, so it does not reveal whether the username exists.
 */
function problemText(problem: Problem, t: Strings): string {
  if (problem.reason === "cannot") return fill(t.approvalCannot, { name: problem.name });
  return problem.reason === "reason" ? t.approvalReasonRequired : t.approvalBadCredentials;
}
