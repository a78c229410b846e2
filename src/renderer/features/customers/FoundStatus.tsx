import type { CustomerMatch } from "#ui/db/customers/directory.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface FoundStatusProps {
  /** `undefined` while nothing is searched for. */
  readonly found: readonly CustomerMatch[] | undefined;
}

/** Tells a screen reader what the search has found. It is always on the page: a status that comes with its text is not read. */
export function FoundStatus({ found }: FoundStatusProps) {
  const t = useStrings();
  const [first, second] = found ?? [];
  return (
    <p role="status" className="sr-only">
      {second
        ? fill(t.customerSearchFound, { count: found?.length ?? 0 })
        : (first?.name ?? (found && t.customerSearchNoResults))}
    </p>
  );
}
