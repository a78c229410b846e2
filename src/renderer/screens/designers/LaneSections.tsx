/*
 * Shows the two lanes of the station: the garments that are with an artisan, under a collapsible
 * heading with a filter, and below them the rest of the ticket that was looked up. Both are fed by
 * the same `board` of the model. The first lane turns the user's capabilities into the rights that
 * its rows need, while the second passes none and so offers no actions. When the first is empty,
 * its notice depends on the ticket, on the filters and on what the second has to show.
 */
import Stamp from "lucide-react/icons/stamp";
import { useMemo, useState } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { FilterSelect } from "#ui/components/FilterSelect.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import type { DesignerBoard } from "#ui/db/workshop/designer-board.ts";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { ClearFilters } from "#ui/features/workshop/ClearFilters.tsx";
import { Lane } from "#ui/screens/designers/Lane.tsx";
import type { LaneRights } from "#ui/screens/designers/row-offers.ts";
import type { StationModel } from "#ui/screens/designers/useDesignerStation.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface Props {
  readonly model: StationModel;
}

export const LaneSections = ({ model }: Props) => (
  <>
    <WithArtisanSection model={model} />
    <RestOfTicketSection model={model} />
  </>
);

function WithArtisanSection({ model }: Props) {
  const t = useStrings();
  // `path` names the heading as soon as it is chosen, while the rows can still be those of the
  // path before.
  const { board, path, filters, filter } = model;
  const [isOpen, setOpen] = useState(true);
  const { artisan: chosen } = filters;
  const artisans = board?.artisans;
  // The chosen artisan is added when the board no longer lists them, for example after they have
  // left; without that, the filter would have no option for its own value. With Ali and Bahar on
  // the board and a third person chosen, the list has three names. Before the board is read, it
  // holds the chosen one alone.
  const people = useMemo(() => {
    const stationed = artisans?.map(({ user }) => user) ?? [];
    return !chosen || stationed.some(({ id }) => id === chosen.id) ? stationed : [...stationed, chosen];
  }, [artisans, chosen]);

  // An id that matches nobody makes `find` return undefined, which is handed to the filter as no
  // artisan.
  const select = (
    <FilterSelect
      id="design-artisan-filter"
      label={t.designFilterArtisan}
      options={people.map(({ id, name }) => ({ value: id, label: name }))}
      value={chosen?.id ?? ""}
      onChange={(chosenId) => filter({ artisan: people.find(({ id }) => id === chosenId) })}
    />
  );
  // A closed section has no room for the filter, so the select goes away and the summary still
  // names the chosen artisan.
  return (
    <CollapsibleSection
      id="design-lane-with-artisan"
      heading={path === "digital" ? t.designLaneWithDigital : t.designLaneWithArtisan}
      count={board?.withArtisanCount}
      summary={
        chosen && (
          <>
            {t.designLaneOfArtisan} <bdi>{chosen.name}</bdi>
          </>
        )
      }
      actions={isOpen ? select : undefined}
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      <div className="-m-group">
        <WithArtisanLane model={model} />
      </div>
    </CollapsibleSection>
  );
}

function WithArtisanLane({ model }: Props) {
  const { board, brand, begin } = model;
  const { can } = useSession();
  // The board's own path: the rows of the last path stay until the next are read, and must keep their buttons.
  const path = board?.path;
  const workflow = brand?.businessLineWorkflow;
  // Taken out as plain booleans, so that the memo below compares values. `rights` then stays the
  // same object until one of them, the path or the workflow changes, and the memoised lane is not
  // drawn again for nothing.
  const [mayAssign, mayShelve, mayFinish] = [can("work.assign"), can("work.shelve"), can("work.update_status")];
  const rights = useMemo(
    (): LaneRights | undefined => path && { path, workflow, mayAssign, mayShelve, mayFinish },
    [path, workflow, mayAssign, mayShelve, mayFinish],
  );
  // The early returns have to come after all the hooks above, which React requires to run on every
  // render.
  if (!board || !brand) return <ScreenLoading />;
  if (board.withArtisan.length === 0) return <NothingWithArtisan model={model} board={board} />;
  return <Lane rows={board.withArtisan} declines={board.declines} {...{ brand, rights, begin }} />;
}

/**
 * The cases go from the most specific to the most general, and their order matters. Garments of
 * the ticket below are pointed to first, unless filters hide others of the same ticket; then the
 * lookup's own notice speaks and offers to clear those filters. Filters without a ticket come
 * next, and a path with no work at all is last. If the filters were asked first, a ticket lookup
 * could be answered with the general "no match".
 */
function NothingWithArtisan({ model, board }: Props & { readonly board: DesignerBoard }) {
  const t = useStrings();
  if (board.restOfTicket.length > 0 && !board.hidesTicket) {
    // One line, so that the garments below it are in view.
    return (
      <p className="p-group">
        <span className="font-title">{t.designTicketNotWithArtisan}</span>
        <span className="text-muted-foreground"> · {t.designTicketRestBelowHint}</span>
      </p>
    );
  }
  if (board.ticket.kind !== "not_a_ticket") {
    return (
      <TicketLookupNotice
        lookup={board.ticket}
        level="garment"
        icon={Stamp}
        framed={false}
        filtered={model.hasOtherFilters}
        onClearOtherFilters={model.clearOthers}
        openTicket={{}}
      />
    );
  }
  if (model.appliedCount > 0) {
    const action = <ClearFilters list={model} />;
    return <EmptyNotice icon={Stamp} title={t.designNoMatch} hint={t.designNoMatchHint} action={action} />;
  }
  return board.path === "digital" ? (
    <EmptyNotice icon={Stamp} title={t.designNothingWithDigital} hint={t.designNothingWithDigitalHint} />
  ) : (
    <EmptyNotice icon={Stamp} title={t.designNothingWithArtisan} hint={t.designNothingWithArtisanHint} />
  );
}

/**
 * Leaving the section out when it has no rows also matters to `Lane`, which would show an empty
 * list as loading. With `rights` undefined, the rows show their state and no buttons.
 */
function RestOfTicketSection({ model: { board, brand, begin } }: Props) {
  const t = useStrings();
  if (!board || !brand || board.restOfTicket.length === 0) return null;
  return (
    <section id="design-rest-of-ticket" aria-label={t.designLaneRestOfTicket} className="rounded-card border bg-card">
      <div className="flex min-h-row items-center gap-near border-b px-group py-tight">
        <h2 className="text-sm font-title">{t.designLaneRestOfTicket}</h2>
        <Badge variant="secondary">
          <Latin>{formatNumber(board.restOfTicket.length)}</Latin>
        </Badge>
        <p className="truncate text-xs text-muted-foreground">{t.designLaneRestOfTicketHint}</p>
      </div>
      <Lane rows={board.restOfTicket} rights={undefined} declines={board.declines} {...{ brand, begin }} />
    </section>
  );
}
