import type { RedoReason } from "#shared/constants/catalogue.ts";
import type { FaultyStep } from "#ui/db/workshop/previews.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** What the counter has said about giving a fault to somebody other than its maker. */
export interface RedoForm {
  readonly reason?: RedoReason;
  readonly note: string;
  readonly deduct: boolean;
  /** Absent until the box is touched; an emptied box has no amount. */
  readonly typed?: { readonly amount: number | undefined };
}

export const EMPTY_REDO_FORM: RedoForm = { note: "", deduct: true };

export const worthOf = (step: FaultyStep | undefined): number => (step?.salaried ? 0 : (step?.worth ?? 0));

export const deductionOf = ({ typed }: RedoForm, worth: number): number | undefined => (typed ? typed.amount : worth);

export function reasonObstacle({ reason, note }: RedoForm): StringKey | undefined {
  if (!reason) return "faultNeedReason";
  return reason === "other" && !note.trim() ? "faultNeedNote" : undefined;
}

type PayChoice =
  | { readonly kind: "undecided" | "keep" | "invalid" }
  | { readonly kind: "deduct"; readonly amount: number };

/** "undecided" leaves the first artisan's pay for a manager to settle. */
export function payChoiceOf(form: RedoForm, worth: number, mayCorrect: boolean): PayChoice {
  if (!mayCorrect || worth <= 0) return { kind: "undecided" };
  if (!form.deduct) return { kind: "keep" };
  const amount = deductionOf(form, worth) ?? 0;
  return Number.isInteger(amount) && amount > 0 && amount <= worth ? { kind: "deduct", amount } : { kind: "invalid" };
}
