import { type ReactNode, useState } from "react";
import type { RosterEntry } from "#shared/business/workshop/roster.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { FilterSearch } from "#ui/components/FilterSearch.tsx";
import { ArtisanChoice } from "#ui/features/workshop/assign/ArtisanChoice.tsx";
import type { SingleFault } from "#ui/features/workshop/assign/offer.ts";
import { Panel } from "#ui/features/workshop/assign/Panel.tsx";
import type { AssignModel } from "#ui/features/workshop/assign/useAssignDialog.ts";
import { WORDING } from "#ui/features/workshop/assign/wording.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** With more artisans than this, there is a search box. */
const ARTISAN_FILTER_THRESHOLD = 7;

const PATH_LABELS = { cutting: "designPathCutting", hand: "designPathHand", digital: "designPathDigital" } as const;

interface Props {
  readonly model: AssignModel;
}

export function ArtisanArea({ model }: Props) {
  const t = useStrings();
  return (
    <Panel required heading={t[WORDING[model.offer.kind].choose]}>
      <Candidates model={model} />
    </Panel>
  );
}

function Candidates({ model }: Props) {
  const t = useStrings();
  const { singleFault, isReadingFault, obstacle, candidates, kind } = model.offer;
  if (isReadingFault && (singleFault || obstacle)) return <Caption>{t.loading}</Caption>;
  if (obstacle === "fix_unavailable") return <FixUnavailable model={model} />;
  if (singleFault) return <FaultChoices model={model} fault={singleFault} />;
  if (obstacle && model.target.mode === "reassign") {
    // Such as a cut on a line that has stopped cutting meanwhile.
    return <NoArtisans title={t.designCannotPassOn} hint={t.designCannotPassOnHint} />;
  }
  if (obstacle) return <NoArtisans title={t.designNoneFitsBatch} hint={t.designNoneFitsBatchHint} />;
  if (candidates.length === 0) return <NoArtisans title={t[WORDING[kind].nobody]} hint={t[WORDING[kind].nobodyHint]} />;
  return (
    <Searchable artisans={candidates}>
      {(matching) =>
        model.offer.groups.map(({ path, artisans }) => {
          const shown = artisans.filter((artisan) => matching.includes(artisan));
          if (shown.length === 0) return null;
          const choices = <Choices key={path} model={model} artisans={shown} />;
          if (kind !== "neutral") return choices;
          return (
            <Group
              key={path}
              heading={t[PATH_LABELS[path]]}
              hint={path === "digital" ? t.designDigitalBranchFigures : undefined}
            >
              {choices}
            </Group>
          );
        })
      }
    </Searchable>
  );
}

function FixUnavailable({ model: { offer, target } }: Props) {
  const t = useStrings();
  const { nobody, nobodyHint } = WORDING[target.recut ? "cutting" : "hand"];
  if (offer.singleFault?.allowsAnother) return <NoArtisans title={t[nobody]} hint={t[nobodyHint]} />;
  const makerIsAway = target.recut ? t.faultRecutUnavailable : t.designFaultFixUnavailable;
  return (
    <NoArtisans
      title={offer.singleFault?.isWithMaker ? t.designCannotPassOn : makerIsAway}
      hint={offer.singleFault?.isSwitchedOff ? t.faultSwitchHint : undefined}
    />
  );
}

function FaultChoices({
  model,
  fault: { maker, makerName, isWithMaker, others },
}: Props & { readonly fault: SingleFault }) {
  const t = useStrings();
  const { recut } = model.target;
  return (
    <>
      {!isWithMaker && (
        <Group heading={recut ? t.faultWhoCutIt : t.faultWhoDidIt}>
          {maker ? (
            <ArtisanChoice tag={t.designFaultFixTag} {...choiceProps(model, maker)} />
          ) : (
            <NoArtisans title={makerName} hint={t.faultNotOnList} />
          )}
        </Group>
      )}
      {others.length > 0 && (
        <Group heading={recut ? t.faultAnotherMaster : t.faultSomeoneElse} hint={t.faultPaidAsNormal}>
          <Searchable artisans={others}>{(matching) => <Choices model={model} artisans={matching} />}</Searchable>
        </Group>
      )}
    </>
  );
}

function Searchable({
  artisans,
  children,
}: {
  readonly artisans: readonly RosterEntry[];
  readonly children: (matching: readonly RosterEntry[]) => ReactNode;
}) {
  const t = useStrings();
  const [text, setText] = useState("");
  const hasBox = artisans.length > ARTISAN_FILTER_THRESHOLD;
  const term = hasBox ? foldLettersForMatching(text) : "";
  const matching = artisans.filter(({ user }) => someContain([user.name], term));
  return (
    <>
      {hasBox && <FilterSearch className="w-full" placeholder={t.designFindArtisan} value={text} onChange={setText} />}
      {matching.length > 0 ? children(matching) : <Caption>{t.designNoArtisanMatch}</Caption>}
    </>
  );
}

const choiceProps = ({ artisan, isSaving, pick }: AssignModel, entry: RosterEntry) => ({
  entry,
  isChosen: entry.user.id === artisan?.id,
  disabled: isSaving,
  onPick: pick,
});

const Choices = ({ model, artisans }: Props & { readonly artisans: readonly RosterEntry[] }) => (
  <div className="grid grid-cols-2 gap-near">
    {artisans.map((entry) => (
      <ArtisanChoice key={entry.user.id} {...choiceProps(model, entry)} />
    ))}
  </div>
);

const Group = (props: {
  readonly heading: string;
  readonly hint?: string | undefined;
  readonly children: ReactNode;
}) => (
  <div role="group" aria-label={props.heading} className="grid gap-near">
    <p className="text-xs text-muted-foreground">
      <span className="font-title text-foreground">{props.heading}</span>
      {props.hint && ` · ${props.hint}`}
    </p>
    {props.children}
  </div>
);

const NoArtisans = ({ title, hint }: { readonly title: string; readonly hint?: string | undefined }) => (
  <div className="grid gap-tight rounded-card border border-dashed p-field">
    <p className="font-label">
      <bdi>{title}</bdi>
    </p>
    {hint && <Caption>{hint}</Caption>}
  </div>
);
