import { createContext, type ReactNode, useCallback, useState } from "react";
import type { MoneyInputRefusal } from "#shared/utils/money-text.ts";

/** Why a money field's text is not a valid amount. An empty field is not an error. */
export type MoneyRefusal = Exclude<MoneyInputRefusal, "empty">;
export type RefusalReporter = (reason: MoneyRefusal | null) => void;

export interface MoneyRefusals {
  /** While true the form must not save: a field shows text that is not the amount in the form's state. */
  readonly anyRefused: boolean;
  /** Returns the `onRefusal` handler for one field. The key is any name that is unique in the form. */
  readonly track: (key: string) => RefusalReporter;
}

/** Tracks which money fields of a form hold invalid text. */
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

/** Every decimal money field inside it reports to `refusals` automatically. */
export const MoneyRefusalScope = ({
  refusals,
  children,
}: {
  readonly refusals: MoneyRefusals;
  readonly children: ReactNode;
}) => <MoneyRefusalContext value={refusals.track}>{children}</MoneyRefusalContext>;
