import { createContext, type ReactNode, useCallback, useState } from "react";
import type { NumberRefusal } from "#shared/utils/typed-number.ts";

export type RefusalReporter = (reason: NumberRefusal | null) => void;

export interface MoneyRefusals {
  /** While true the form must not save: a field shows text that is not the amount in the form's state. */
  readonly anyRefused: boolean;
  /** Returns the `onRefusal` handler for one field. The key is any name that is unique in the form. */
  readonly track: (key: string) => RefusalReporter;
}

/** Tracks which amounts and other numbers of a form hold text that cannot be read. */
export function useMoneyRefusals(): MoneyRefusals {
  const [refusing, setRefusing] = useState<ReadonlySet<string>>(new Set());
  const track = useCallback(
    (key: string): RefusalReporter =>
      (reason) =>
        setRefusing((current) => {
          // Keeps the same set when nothing changed, to avoid a render.
          if (current.has(key) === (reason !== null)) return current;
          const next = new Set(current);
          if (reason === null) next.delete(key);
          else next.add(key);
          return next;
        }),
    [],
  );
  return { anyRefused: refusing.size > 0, track };
}

export const MoneyRefusalContext = createContext<MoneyRefusals["track"] | null>(null);

/**
 * Every number box inside it reports to `refusals` automatically. That ends when the box closes, so it is for dialogs. A
 * screen that is left and opened again keeps the `unread` text of its boxes with its data instead.
 */
export const MoneyRefusalScope = ({
  refusals,
  children,
}: {
  readonly refusals: MoneyRefusals;
  readonly children: ReactNode;
}) => <MoneyRefusalContext value={refusals.track}>{children}</MoneyRefusalContext>;
