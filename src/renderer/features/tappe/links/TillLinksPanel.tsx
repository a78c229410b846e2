/*
 * Draws the panel that ties a design's lanes, sizes and alias codes to questions or tiles. The
 * choice of the design itself sits in the header, and one of three tabs is shown below it.
 * Bindings arrive as lists in the props and are looked up by id; an edit goes out through a
 * callback and shows up once the host passes new lists back. The state held in this code is just
 * the open tab and whether the sizes tab lists everything.
 */
import Link2 from "lucide-react/icons/link-2";
import { useState } from "react";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { cn } from "#ui/components/cn.ts";
import { Label } from "#ui/components/Label.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { AliasesTab } from "#ui/features/tappe/links/AliasesTab.tsx";
import type { TillLinksPanelProps } from "#ui/features/tappe/links/panel-props.ts";
import { QuestionSelect } from "#ui/features/tappe/links/QuestionSelect.tsx";
import { Problem, StripRow } from "#ui/features/tappe/links/StripRow.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * The sizes tab puts this parameter first and lists it even without a binding. `AdjustPanel` tests
 * for the same literal to leave out unit conversion, so the two must change together.
 */
const WHOLE_SET_SIZE = "wajab";

/** Edits how an order's answers fill a design's sheet. It holds no data: its host keeps and saves the links. */
export function TillLinksPanel(props: TillLinksPanelProps) {
  const t = useStrings();
  const [tab, setTab] = useState<"strips" | "sizes" | "aliases">("strips");
  // A lane without a binding and one whose source is `none` count alike. A binding to a deleted
  // question still has the source `field`, so it is not counted here; its row has to report it.
  const unlinked = props.groups.filter(({ id }) => (bindingOf(props, id)?.source ?? "none") === "none").length;
  return (
    <section
      aria-label={t.tdLinksTitle}
      className="w-88 shrink-0 scroll-pt-16 overflow-y-auto rounded-card border bg-card text-sm [scrollbar-gutter:stable]"
    >
      <div className="grid grid-cols-1 gap-tight px-field pt-field">
        <h3 className="flex items-center gap-near font-title">
          <Link2 aria-hidden className="size-4" />
          {t.tdLinksTitle}
        </h3>
        <Caption>{t.tdLinksHelp}</Caption>
        <SetChoiceRow {...props} />
      </div>
      <div className="sticky top-0 z-10 flex flex-wrap items-center gap-near border-b bg-card px-field py-near">
        <Segmented
          label={t.tdLinksTitle}
          value={tab}
          options={[
            { value: "strips", label: t.tdTabStrips },
            { value: "sizes", label: t.tdTabSizes },
            { value: "aliases", label: t.tdTabAliases },
          ]}
          onChange={setTab}
        />
        {unlinked > 0 && (
          <span className="text-xs text-warning">
            {t.tdUnboundLabel}: <Latin>{unlinked}</Latin>
          </span>
        )}
      </div>
      <div className="relative grid grid-cols-1 gap-near p-field">
        {tab === "strips" && <StripsTab {...props} />}
        {tab === "sizes" && <SizesTab {...props} />}
        {/* It keeps a half-typed code while another tab is looked at. */}
        <div className={tab === "aliases" ? "contents" : "hidden"}>
          <AliasesTab {...props} />
        </div>
      </div>
    </section>
  );
}

/**
 * The first match wins, so the list should hold one binding for each group. `undefined` stands for
 * a group without a link.
 */
const bindingOf = ({ groupBindings }: TillLinksPanelProps, id: string) =>
  groupBindings.find(({ groupId }) => groupId === id);

/**
 * Links a question to the choice of the design. The link is kept as an ordinary group binding
 * under a special group id, so it travels through `onGroupBinding` like those of the lanes. Number
 * questions are not offered.
 */
function SetChoiceRow(props: TillLinksPanelProps) {
  const t = useStrings();
  const { fields, readOnly, isDefault, onGroupBinding } = props;
  const groupId = TAPPE_SET_CHOICE_GROUP;
  const binding = bindingOf(props, groupId);
  // Stays undefined for a missing binding or another source, which also skips the check for a
  // deleted question below. That check compares ids with `fields`, so a stale link is reported
  // until it is replaced or removed.
  const fieldId = binding?.source === "field" ? binding.fieldId : undefined;
  return (
    <>
      <h4 className="font-label">{t.tdRememberTitle}</h4>
      <QuestionSelect
        label={t.tdRememberTitle}
        placeholder={t.tdRememberNone}
        fields={fields}
        accepts={({ inputType }) => inputType !== "NUMBER"}
        fieldId={fieldId}
        disabled={readOnly}
        onChange={(chosen) => onGroupBinding(groupId, chosen ? { groupId, source: "field", fieldId: chosen } : null)}
      />
      <Caption>{t.tdRememberHelp}</Caption>
      {fieldId && !fields.some(({ id }) => id === fieldId) && <Problem>{t.tdFieldGone}</Problem>}
      {!isDefault && <p className="text-xs text-warning">{t.tdRememberNotDefault}</p>}
    </>
  );
}

function StripsTab(props: TillLinksPanelProps) {
  const t = useStrings();
  const { fields, tiles, readOnly, showsSamples, onGroupBinding, onHoverGroup, onPickGroup } = props;
  // Rows get these props and a few plain values instead of the whole props object. When another
  // lane is selected, `isActive` changes only for the two rows concerned. The object is spread, so
  // it does no harm that it is new on each render.
  const shared = { fields, tiles, readOnly, showsSamples, onGroupBinding, onHoverGroup, onPickGroup };
  return (
    <>
      <Label className="flex items-center gap-near">
        <Checkbox checked={props.showLinks} onCheckedChange={(isShown) => props.onShowLinks(isShown)} />
        {t.tdShowLinks}
      </Label>
      <ul className="grid grid-cols-1 gap-near">
        {props.groups.map((group) => {
          // The empty object makes an unlinked lane come out as `none` without ids. Passing the
          // parts and not the binding keeps a row's props equal when the host rebuilds the list
          // with the same content.
          const { source = "none", fieldId, tileId } = bindingOf(props, group.id) ?? {};
          return (
            <StripRow
              key={group.id}
              {...shared}
              group={group}
              source={source}
              fieldId={fieldId}
              tileId={tileId}
              hasAliases={props.codeAliases.length > 0}
              isActive={group.id === props.activeGroupId}
            />
          );
        })}
      </ul>
    </>
  );
}

/**
 * Links sizes to questions that give one number: a NUMBER question, or a SELECT with exactly one
 * choice. A SELECT with the choice 5 is offered, one with 5 and 6 is not.
 */
function SizesTab({ params, paramBindings, fields, readOnly, onParamBinding }: TillLinksPanelProps) {
  const t = useStrings();
  // Falls back to false after a visit to another tab, because the panel unmounts this one.
  const [showsAll, setShowsAll] = useState(false);
  const fieldIdOf = (key: string) => paramBindings.find(({ paramKey }) => paramKey === key)?.fieldId;
  // The whole size leads wherever it stands in `params`. Given `wajab`, a bound `a`, an unbound
  // `b` and a `c` of kind `choice`, the list is `wajab` and `a`; showing all adds `b`, but never
  // `c`. While the others are hidden, a size whose link is removed drops out of the list as soon
  // as the new bindings arrive.
  const listed = [
    ...params.filter(({ key }) => key === WHOLE_SET_SIZE),
    ...params.filter(({ key, kind }) => key !== WHOLE_SET_SIZE && kind !== "choice" && (showsAll || fieldIdOf(key))),
  ];
  return (
    <>
      <Caption>{t.tdSizesHelp}</Caption>
      {listed.map(({ key, name, frame }) => (
        <div
          key={key}
          className={cn("grid grid-cols-1 gap-tight rounded-card border p-near", key === WHOLE_SET_SIZE && "bg-muted")}
        >
          <p className="font-label">
            {name} <span className="text-xs text-muted-foreground">{frame}</span>
          </p>
          <QuestionSelect
            label={name}
            placeholder={t.tdSizeFixed}
            fields={fields}
            accepts={({ inputType, choices }) =>
              inputType === "NUMBER" || (inputType === "SELECT" && choices.length === 1)
            }
            fieldId={fieldIdOf(key)}
            disabled={readOnly}
            onChange={(fieldId) => onParamBinding(key, fieldId)}
          />
        </div>
      ))}
      <Button variant="outline" size="sm" aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
        {showsAll ? t.tdSizesHideOthers : t.tdSizesShowOthers}
      </Button>
    </>
  );
}
