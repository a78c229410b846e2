import { createContext, type ReactNode, useCallback, useState } from "react";
import type { MoneyInputRefusal } from "#shared/utils/money-text.ts";

/** Why a money field holds a text that is no amount. A blank box is none of it. */
export type MoneyRefusal = Exclude<MoneyInputRefusal, "empty">;
export type RefusalReporter = (reason: MoneyRefusal | null) => void;

export interface MoneyRefusals {
  /** While it is true the form must not save: an amount on the screen is not the one it holds. */
  readonly anyRefused: boolean;
  /** The reporter of one field, by a key of the form's choice. */
  readonly track: (key: string) => RefusalReporter;
}

/** What the money fields of one form refuse. */
export function useMoneyRefusals(): MoneyRefusals {
  const [refusing, setRefusing] = useState<ReadonlySet<string>>(new Set());
  const track = useCallback(
    (key: string): RefusalReporter =>
      (reason) =>
        setRefusing((current) => {
          // The very same set where nothing changes, so that the form isn't drawn again.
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

/** Every decimal money field beneath it reports to `refusals` by itself. */
export const MoneyRefusalScope = ({
  refusals,
  children,
}: {
  readonly refusals: MoneyRefusals;
  readonly children: ReactNode;
}) => <MoneyRefusalContext value={refusals.track}>{children}</MoneyRefusalContext>;
