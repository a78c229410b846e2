/*
 * Renders the links panel with a few fixed questions and tiles, then checks the texts on screen
 * and the callbacks that fire. `show` supplies default props that a test overrides, and the small
 * helpers below it query the whole document rather than one container. The callbacks are mocks
 * that change no props, so a link edited in a test is seen in the recorded calls and not on the
 * screen.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { describeLinkGroups, describeParams } from "#pattern/design/descriptions.ts";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { asked, aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import { renderComponent, typeInto } from "#ui/components/testing.tsx";
import type { TillLinksPanelProps } from "#ui/features/tappe/links/panel-props.ts";
import { TillLinksPanel } from "#ui/features/tappe/links/TillLinksPanel.tsx";
import { fill } from "#ui/strings/fill.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");
const set = aSet();

/**
 * The label equals the id, so an option text such as "Form · size" can be predicted from the id
 * alone.
 */
const question = (id: string, fields: Partial<TappeField> = {}): TappeField => ({
  id,
  label: id,
  groupLabel: "Form",
  inputType: "TEXT",
  imageLibrary: null,
  choices: [],
  active: true,
  ...fields,
});

/**
 * `changes` is spread last and so wins over the defaults. Only the lane `ring-1` is kept, so the
 * strips tab has a single row and the tests can expect exactly one verdict.
 */
function show(changes: Partial<TillLinksPanelProps>) {
  const props: TillLinksPanelProps = {
    groups: describeLinkGroups(emptyStateOf(set), "en").filter(({ id }) => id === "ring-1"),
    params: describeParams(set.templateId, "en"),
    fields: [
      question("edge", { imageLibrary: "strips" }),
      question("lace", { imageLibrary: "laces" }),
      question("remark"),
      question("size", { inputType: "NUMBER" }),
      question("one", { inputType: "SELECT", choices: ["5"] }),
      question("two", { inputType: "SELECT", choices: ["5", "6"] }),
    ],
    tiles: [aTile("7", { library: "strips" }), aTile("old", { active: false })],
    groupBindings: [],
    paramBindings: [],
    codeAliases: [],
    activeGroupId: null,
    readOnly: false,
    isDefault: true,
    showsSamples: true,
    showLinks: false,
    onGroupBinding: vi.fn<() => void>(),
    onHoverGroup: vi.fn<() => void>(),
    onPickGroup: vi.fn<() => void>(),
    onParamBinding: vi.fn<() => void>(),
    onAliases: vi.fn<() => void>(),
    onShowLinks: vi.fn<() => void>(),
    ...changes,
  };
  const { rerender } = renderComponent(<TillLinksPanel {...props} />);
  // Rendering null empties the panel when the test ends, even if it failed. A panel left behind
  // would be found by the document-wide queries of the next test.
  onTestFinished(() => rerender(null));
  return props;
}

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const textsOf = (selector: string) => all(selector).map(({ textContent }) => textContent);
const labelled = (label: string) => all(`[aria-label="${label}"]`);
const button = (text: string) => all("button").find(({ textContent }) => textContent === text);
/**
 * The async `act` lets state updates settle before the next query. A missing control is skipped
 * without an error, so the expectation after a press has to show that something happened.
 */
const press = (control: HTMLElement | undefined) => act(async () => control?.click());

test.each([true, false])(
  "the strip of a question is called a sample only where the canvas shows one (%s)",
  (showsSamples) => {
    show({ groupBindings: [asked("ring-1", "edge")], showsSamples });
    expect(document.body.textContent.includes(t.tdSampleNote)).toBe(showsSamples);
  },
);

test("a half-typed alias is still there after a look at the strips", async () => {
  show({});
  // Looked up anew on each call, so the last check reads the box that is on the page after the tab
  // changes.
  const box = () => labelled(t.tdAliasCode)[0] as HTMLInputElement;
  await press(button(t.tdTabAliases));
  typeInto(box(), "12");
  await press(button(t.tdTabStrips));
  await press(button(t.tdTabAliases));
  expect(box().value).toBe("12");
});

const alias = { code: "ab", tileId: "7" };
const laces = { lib: "laces" };

// Each row holds a title, the binding, the aliases, the verdict and the alerts. The two `lace`
// rows differ in their aliases: no tile belongs to the library `laces`, so the first needs a fix,
// while a single alias makes the second count as bound, with another alert text.
test.each([
  ["a question whose library has strips", asked("ring-1", "edge"), [], t.tdBound, []],
  ["no question yet", { groupId: "ring-1", source: "field" as const }, [], t.tdNeedsFix, []],
  ["a deleted question", asked("ring-1", "gone"), [], t.tdNeedsFix, []],
  ["a question without a library", asked("ring-1", "remark"), [], t.tdNeedsFix, [t.tdFieldNoLibraryHelp]],
  ["an empty library", asked("ring-1", "lace"), [], t.tdNeedsFix, [fill(t.tdLibraryEmpty, laces)]],
  ["an empty library and aliases", asked("ring-1", "lace"), [alias], t.tdBound, [fill(t.tdLibraryEmptyAliases, laces)]],
  ["a retired strip", fixed("ring-1", "old"), [], t.tdNeedsFix, []],
])("shows the verdict and alerts for a lane bound to %s", (_, binding, codeAliases, verdict, alerts) => {
  show({ groupBindings: [binding], codeAliases });
  expect(labelled(verdict)).toHaveLength(1);
  expect(textsOf("[role=alert]")).toEqual(alerts);
  // A broken binding still has a source, so the header must not count the lane as unlinked.
  expect(document.body.textContent).not.toContain(t.tdUnboundLabel);
});

test("the sizes tab lists the whole size and the bound ones, and offers only questions that give one number", async () => {
  const { onParamBinding, params } = show({ paramBindings: [{ paramKey: "wajab", fieldId: "size" }] });
  await press(button(t.tdTabSizes));
  // The first combobox belongs to the set choice in the header, which stays on screen with every
  // tab, so it is cut off.
  const sizeSelects = () => all("[role=combobox]").slice(1);
  expect(sizeSelects()).toHaveLength(1);
  await press(sizeSelects()[0]);
  // `two` is left out because it has two choices, and `edge`, `lace` and `remark` because they are
  // text questions.
  expect(textsOf("[role=option]")).toEqual([t.tdSizeFixed, "Form · size", "Form · one · Choices: 1"]);
  await press(all("[role=option]")[0]);
  expect(onParamBinding).toHaveBeenCalledWith("wajab", null);
  await press(button(t.tdSizesShowOthers));
  expect(sizeSelects()).toHaveLength(params.filter(({ kind }) => kind !== "choice").length);
});

test("an alias is added trimmed, but not when its code is taken or could not be stored", async () => {
  const { onAliases } = show({ codeAliases: [alias] });
  await press(button(t.tdTabAliases));
  await press(button(t.tdPickTile));
  // Only tile `7` can be picked, since `old` is inactive and the dialog leaves it out.
  await press(all("[role=dialog] [aria-pressed]")[0]);
  // `AB` is refused because `ab` exists, so case does not tell codes apart. The spaces around
  // `rose` raise no alert.
  for (const [typed, alerts] of [
    ["AB", [t.tdAliasTaken]],
    ["1.5", [t.tdAliasMalformed]],
    [" rose ", []],
  ] as const) {
    typeInto(labelled(t.tdAliasCode)[0] as HTMLInputElement, typed);
    expect(textsOf("[role=alert]")).toEqual(alerts);
    await press(button(t.tdAliasAdd));
  }
  // Add is pressed three times but calls back once, as the two refused codes never get through.
  // The call carries the complete list with the old alias first, not just the new one.
  expect(vi.mocked(onAliases).mock.calls).toEqual([[[alias, { code: "rose", tileId: "7" }]]]);
});

test("a read-only panel changes no link, but still picks lanes", async () => {
  const props = show({ readOnly: true, groupBindings: [fixed("ring-1", "7")], codeAliases: [alias] });
  for (const control of all("li button, [role=combobox]")) await press(control);
  expect(all("[role=dialog], [role=option]")).toEqual([]);
  expect(props.onGroupBinding).not.toHaveBeenCalled();
  // One of the pressed controls selects the lane. That changes no link, so it stays allowed.
  expect(props.onPickGroup).toHaveBeenCalledOnce();
  await press(button(t.tdTabAliases));
  // The text is the code `ab` followed directly by the tile's `7`.
  expect(textsOf("li")).toEqual(["ab7"]);
  expect([...labelled(t.tdAliasCode), ...labelled(t.tdAliasRemove)]).toEqual([]);
});
