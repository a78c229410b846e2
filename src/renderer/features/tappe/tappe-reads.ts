import { useMemo } from "react";
import { map } from "rxjs";
import { type TappeField, tappeFieldsOf } from "#pattern/design/tappe-fields.ts";
import type { Lang } from "#pattern/strings/lookup.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { attributeChain$ } from "#ui/db/catalogue/attribute-chain.ts";
import { tappeSets$, tappeTiles$ } from "#ui/db/tappe/reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useStream, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useLanguage } from "#ui/strings/language.tsx";

/* What the pattern screens and the order form's preview read. Unchanged rows and lists stay the same objects. */

export function useTappeSets(): readonly TappeSet[] | undefined {
  const { brandId } = useBoot().terminal;
  return useStream(tappeSets$, brandId && { brandId, businessLine: "tappe" as const });
}

export const useTappeTiles = (): readonly TappeTile[] | undefined => useStream(tappeTiles$, useBoot().terminal.brandId);

/** No write is made while this is `undefined`. */
export const useTappeUserId = (): string | undefined => useSession().session?.user.userId;

/** The pattern engine and the builder have no Urdu texts. */
export const usePatternLang = (): Lang => (useLanguage().language === "fa" ? "fa" : "en");

/** One shared empty list, so that it does not invalidate memos. */
export const NO_FIELDS: readonly TappeField[] = [];

export type TappeFieldsState =
  | { readonly status: "loading" | "failed" }
  | { readonly status: "ready"; readonly fields: readonly TappeField[] };

/** The questions of the pattern line at the active store. A change that they do not show keeps the same result. */
export function useTappeFields(): TappeFieldsState {
  const { brandId } = useBoot().terminal;
  const storeId = useSession().session?.activeStoreId;
  const { status, value } = useTolerantStreamState(
    "tappe fields",
    tappeFields$,
    brandId && storeId && { brandId, storeId },
  );
  return useMemo(() => (status === "ready" ? { status, fields: value } : { status }), [status, value]);
}

const tappeFields$ = (database: TillDatabase, branch: Branch) =>
  attributeChain$(database, { ...branch, businessLine: "tappe" }).pipe(map(tappeFieldsOf));
