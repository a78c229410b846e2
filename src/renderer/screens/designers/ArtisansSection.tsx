import Check from "lucide-react/icons/check";
import Users from "lucide-react/icons/users";
import { memo, useState } from "react";
import { Link } from "react-router";
import { rosterRoleFor, type WorkPath } from "#shared/business/workshop/roster.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { Button } from "#ui/components/Button.tsx";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ActionsCell, LinkedRow, ROW_LINK } from "#ui/components/LinkedRow.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import type { ArtisanSummary } from "#ui/db/workshop/artisan-figures.ts";
import { Percent } from "#ui/features/workshop/Percent.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import type { StationModel } from "#ui/screens/designers/useDesignerStation.ts";
import { designerRoleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

const ARTISAN_SEARCH_THRESHOLD = 8;

export function ArtisansSection({ model }: { readonly model: StationModel }) {
  const t = useStrings();
  const { brand, zone, board, period } = model;
  // While a ticket is shown the section starts closed, so that the ticket's garments are in view.
  const [openness, setOpenness] = useState({ ticket: false, list: true });
  const view = board && board.ticket.kind !== "not_a_ticket" ? "ticket" : "list";
  const isOpen = openness[view];
  const [typed, setTyped] = useState("");
  const total = board?.artisans.length ?? 0;
  const isSearchable = total > ARTISAN_SEARCH_THRESHOLD;
  const wanted = isSearchable ? foldLettersForMatching(typed) : "";
  const shown = board?.artisans.filter(({ user }) => someContain([user.name], wanted));

  // A long period takes seconds to read. Meanwhile the previous period's earnings must not show under the new dates.
  const isOfPeriod = board?.range.from === period?.from && board?.range.to === period?.to;

  const summary = period && brand && (
    <>
      <Latin>{dayText(period.from, brand)}</Latin> – <Latin>{dayText(period.to, brand)}</Latin> ·{" "}
      {model.path === "digital" ? t.designDigitalBranchFigures : t.designArtisansAtBranch}
      {wanted && (
        <>
          {` · ${t.designArtisansOfTotal} `}
          <Latin>{formatNumber(total)}</Latin>
        </>
      )}
    </>
  );
  const actions = brand && (
    <>
      {isSearchable && (
        <FilterSearch
          className="w-48"
          shortcut={false}
          value={typed}
          onChange={setTyped}
          placeholder={t.designArtisanSearch}
        />
      )}
      <FilterDateRange
        value={period}
        onChange={model.choosePeriod}
        calendarSystem={brand.calendarSystem}
        countryCode={brand.countryCode}
        zone={zone}
        label={t.designFinished}
      />
    </>
  );

  return (
    <CollapsibleSection
      id="design-artisans"
      heading={t.designArtisans}
      count={shown?.length}
      summary={summary}
      actions={isOpen ? actions : undefined}
      open={isOpen}
      onToggle={() => setOpenness({ ...openness, [view]: !isOpen })}
    >
      {board && shown && isOfPeriod ? (
        <ArtisanPanel
          artisans={shown}
          path={board.path}
          isSearched={wanted !== ""}
          chosenId={model.filters.artisan?.id}
          filter={model.filter}
        />
      ) : (
        <ScreenLoading />
      )}
    </CollapsibleSection>
  );
}

interface ArtisanPanelProps extends Pick<StationModel, "path" | "filter"> {
  readonly artisans: readonly ArtisanSummary[];
  readonly isSearched: boolean;
  readonly chosenId: string | undefined;
}

const NOBODY = {
  cutting: ["designNoMasters", "designNoMastersHint"],
  hand: ["designNoArtisans", "designNoArtisansHint"],
  digital: ["designNoDigital", "designNoDigitalHint"],
} as const;

/** Digital designers are not paid by the branch. */
const showsEarnings = (path: WorkPath) => path !== "digital";

function ArtisanPanel({ artisans, path, isSearched, chosenId, filter }: ArtisanPanelProps) {
  const t = useStrings();
  if (artisans.length === 0) {
    const [title, hint] = isSearched ? (["designNoArtisanMatch", "designNoArtisanMatchHint"] as const) : NOBODY[path];
    return <EmptyNotice icon={Users} title={t[title]} hint={t[hint]} />;
  }
  return (
    <div className="-m-group overflow-hidden rounded-b-card *:max-h-56 *:overscroll-auto *:pb-tight">
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>{t.designArtisans}</TableHead>
            <TableHead className="w-0 text-right first-letter:uppercase">{t.designHoldingNow}</TableHead>
            <TableHead className="w-0 text-right">{t.designFinished}</TableHead>
            {showsEarnings(path) && <TableHead className="w-0 text-right">{t.designEarned}</TableHead>}
            <TableHead className="w-0">
              <span className="sr-only">{t.designShowTheirWork}</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {artisans.map((artisan) => (
            <ArtisanRow key={artisan.user.id} isChosen={artisan.user.id === chosenId} {...{ artisan, path, filter }} />
          ))}
        </TableBody>
      </Table>
    </div>
  );
}

interface ArtisanRowProps extends Pick<StationModel, "path" | "filter"> {
  readonly artisan: ArtisanSummary;
  readonly isChosen: boolean;
}

const ArtisanRow = memo(function ArtisanRow({ artisan, path, isChosen, filter }: ArtisanRowProps) {
  const t = useStrings();
  const { user, holdingNow, finished, earnsPerGarment, earned, rateOverridesBrand } = artisan;
  return (
    <LinkedRow data-state={isChosen ? "selected" : undefined}>
      <TableCell className="max-w-0 min-w-40 truncate">
        <Link to={pathTo(ROUTES.artisan, { designerId: user.id })} className={ROW_LINK}>
          <bdi>{user.name}</bdi>
        </Link>{" "}
        <span className="px-tight text-xs text-muted-foreground">
          {designerRoleLabel(rosterRoleFor(path), t)}
          {rateOverridesBrand && (
            <>
              {" · "}
              <Percent rate={user.commissionRate ?? 0} />
            </>
          )}
        </span>
      </TableCell>
      <TableCell className="text-right font-title">
        <Latin>{formatNumber(holdingNow)}</Latin>
      </TableCell>
      <TableCell className="text-right">
        <Latin>{formatNumber(finished)}</Latin>
      </TableCell>
      {showsEarnings(path) && (
        <TableCell className="text-right whitespace-nowrap">
          {earnsPerGarment ? <MoneyText money={earned} /> : "—"}
        </TableCell>
      )}
      <ActionsCell>
        <Button
          variant="outline"
          size="sm"
          aria-pressed={isChosen}
          aria-label={`${t.designShowTheirWork} ${user.name}`}
          onClick={() => filter({ artisan: isChosen ? undefined : user })}
        >
          {isChosen && <Check />}
          {t.designShowTheirWork}
        </Button>
      </ActionsCell>
    </LinkedRow>
  );
});
