/*
 * Lists the designs as cards: the active ones first, led by the default, and the retired ones
 * under a heading of their own. `DesignCards` sorts the sets, passes them through `useRowsInSteps`
 * and gives each card the same deferred tiles and questions. A card draws its thumbnail, its
 * actions and its readiness, which is checked only when the questions are there and the sheet can
 * be built.
 */
import { memo, useDeferredValue, useMemo, useState } from "react";
import { isReady, type SetReadiness } from "#pattern/design/readiness.ts";
import { templateFor } from "#pattern/design/stored-template.ts";
import { isActiveDefault, offersSetDefault } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { SetThumb } from "#ui/features/tappe/SetThumb.tsx";
import type { TappeFieldsState } from "#ui/features/tappe/tappe-reads.ts";
import { useRowsInSteps } from "#ui/hooks/useRowsInSteps.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { Count } from "#ui/screens/tappe/Count.tsx";
import { DesignActions, DesignBadge } from "#ui/screens/tappe/DesignActions.tsx";
import { useReturnState } from "#ui/screens/tappe/HeaderLinks.tsx";
import { cachedReadiness } from "#ui/screens/tappe/list/cached-readiness.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

const THUMB_WIDTH_PX = 640;
const LOADING: TappeFieldsState = { status: "loading" };
const idOf = ({ id }: TappeSet) => id;
/**
 * Pairs each count of a readiness with the key of its label. The order here is the order of the
 * chips, and `as const` keeps the keys exact enough to index both objects.
 */
const GAPS = [
  ["unboundGroups", "tdReadinessUnbound"],
  ["fieldsWithoutLibrary", "tdReadinessNoLibrary"],
  ["codesWithoutTile", "tdReadinessNoTile"],
] as const;

interface Sources {
  readonly tiles: readonly TappeTile[];
  readonly questions: TappeFieldsState;
}

export function DesignCards({ sets, ...live }: Sources & { readonly sets: readonly TappeSet[] }) {
  const t = useStrings();
  // Every card builds its sheet to check it. Deferring lets React do that card by card, between keys and frames.
  const tiles = useDeferredValue(live.tiles);
  // The first render gets `LOADING` even if the questions are already there, so the cards appear
  // at once with empty boxes and a later render fills them.
  const questions = useDeferredValue(live.questions, LOADING);
  // Another default comes first when the list is opened next. At once, its place would go to the next design's buttons.
  const [firstId] = useState(() => sets.find(isActiveDefault)?.id);
  const inOrder = useMemo(() => {
    // Gives 2 to the design that was the default at opening, 1 to the other active ones and 0 to
    // the retired. If that design is retired meanwhile, it falls to 0 like the rest.
    const rankOf = ({ id, active }: TappeSet) => Number(active) + Number(active && id === firstId);
    // `toSorted` copies, so the `sets` prop keeps its order and the copy can be sorted in place
    // below. That second sort is stable, which keeps the names in order within each rank.
    const byName = sets.toSorted((a, b) => a.name.localeCompare(b.name));
    return byName.sort((a, b) => rankOf(b) - rankOf(a));
  }, [sets, firstId]);
  const shown = useRowsInSteps(inOrder, idOf);
  const active = shown.filter((set) => set.active);
  // Taken from `shown`, while the heading counts the retired designs in `sets`, so its number does
  // not depend on the rows drawn so far.
  const retired = shown.filter((set) => !set.active);
  // `offersSetDefault` needs all sets, so it is asked here and the card gets only the boolean.
  // With the whole list as a prop, a change of one design would render every card.
  const grid = (listed: readonly TappeSet[]) => (
    <ul className="grid grid-cols-2 gap-group empty:hidden xl:grid-cols-3">
      {listed.map((set) => (
        <DesignCard key={set.id} {...{ set, tiles, questions }} offersDefault={offersSetDefault(set, sets)} />
      ))}
    </ul>
  );
  return (
    <>
      {grid(active)}
      {retired.length > 0 && (
        <section className="mt-near grid gap-field">
          <h2 className="text-lg font-title">
            <Count label={t.tdRetiredHeading} value={sets.filter((set) => !set.active).length} />
          </h2>
          {grid(retired)}
        </section>
      )}
    </>
  );
}

interface DesignCardProps extends Sources {
  readonly set: TappeSet;
  readonly offersDefault: boolean;
}

/**
 * Renders again for its parent only when a prop differs, which depends on unchanged designs
 * keeping their object.
 */
const DesignCard = memo(function DesignCard({ set, tiles, questions, offersDefault }: DesignCardProps) {
  const t = useStrings();
  const { name } = set;
  // Shared by the empty box and the thumbnail, so the card keeps its height when one replaces the
  // other.
  const thumbClass = cn("h-48 p-tight", !set.active && "opacity-62");
  return (
    <li
      aria-label={name}
      className={cn(
        "flex min-w-0 flex-col gap-near rounded-card border p-field [contain-intrinsic-size:auto_20rem] [content-visibility:auto]",
        set.active ? "bg-card" : "bg-muted",
      )}
    >
      {questions.status === "loading" ? (
        <div className={cn("rounded-chip bg-paper", thumbClass)} />
      ) : (
        <SetThumb
          set={set}
          tiles={tiles}
          fields={questions.status === "ready" ? questions.fields : undefined}
          widthPx={THUMB_WIDTH_PX}
          className={thumbClass}
          fallback={<span className="grid size-full place-items-center text-ink">{t.tdNoThumb}</span>}
        />
      )}
      <div className="flex items-center gap-near">
        <bdi className="truncate font-title">{name}</bdi>
        <DesignBadge set={set} />
      </div>
      <div className="flex min-h-5.5 flex-1 flex-wrap content-start gap-tight">
        <Readiness {...{ set, tiles, questions }} />
      </div>
      <div className="flex flex-wrap gap-near">
        <ButtonLink
          variant="outline"
          size="sm"
          className="me-auto"
          to={pathTo(ROUTES.tappeEditor, { setId: set.id })}
          state={useReturnState()}
          aria-label={fill(t.tdOpenDesign, { name })}
        >
          {t.tdEdit}
        </ButtonLink>
        <DesignActions {...{ set, name, offersDefault }} />
      </div>
    </li>
  );
});

/**
 * Shows nothing while the questions load, chips when the design can be checked, and the "unknown"
 * text in the remaining cases, such as questions that did not become ready.
 */
function Readiness({ set, tiles, questions }: Sources & { readonly set: TappeSet }) {
  const t = useStrings();
  // Falling through instead would show the "unknown" text for a moment before the result.
  if (questions.status === "loading") return null;
  // A sheet that this till cannot build has no lanes to check, and would wrongly count as ready.
  if (questions.status === "ready" && templateFor(set).status === "ready")
    return <ReadinessChips readiness={cachedReadiness(set, tiles, questions.fields)} />;
  return (
    <p role="status" className="text-xs text-muted-foreground">
      {t.tdReadinessUnknown}
    </p>
  );
}

function ReadinessChips({ readiness }: { readonly readiness: SetReadiness }) {
  const t = useStrings();
  if (isReady(readiness)) return <Badge variant="success">{t.tdReady}</Badge>;
  // Gaps with a count of 0 get no chip: counts of 2, 0 and 1 give two chips, the first with 2 and
  // the second with 1.
  return GAPS.filter(([gap]) => readiness[gap] > 0).map(([gap, label]) => (
    <Badge key={gap} variant="warning">
      <Count label={t[label]} value={readiness[gap]} />
    </Badge>
  ));
}
