/*
 * Draws the gallery page for the controls that pick from a few options: checkboxes, switches,
 * radios, segments, toggles and choice rows. Most of them only get a default and keep their own
 * state, while the segments and the choice rows are controlled by state held in this file. Option
 * lists are written once and mapped into several controls, so that variants can be compared on
 * equal content.
 */
import { useState } from "react";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { Choice } from "#ui/components/Choice.tsx";
import { FieldGroup } from "#ui/components/Field.tsx";
import { Label } from "#ui/components/Label.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { RadioGroup, RadioGroupItem } from "#ui/components/RadioGroup.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { Switch } from "#ui/components/Switch.tsx";
import { ToggleGroup, ToggleGroupItem } from "#ui/components/ToggleGroup.tsx";
import { Panel, useSampleText } from "#ui/gallery/frame.tsx";

/**
 * Shows one set of options three times: a control that works, one held on "rush" so that its
 * warning tone is in view, and a disabled one. The last two ignore a change, as their value is
 * fixed.
 */
function SegmentedSample() {
  const say = useSampleText();
  // Kept here and not in the page, so that a click renders only this sample again.
  const [tier, setTier] = useState("normal");
  // `as const` keeps "warning" as a literal type; without it `tone` would widen to `string` and no
  // longer name a particular tone.
  const options = [
    { value: "normal", label: say("عادی", "عام", "Normal") },
    { value: "rush", label: say("فوری", "فوری", "Rush"), tone: "warning" },
  ] as const;
  const label = say("نوع قیمت", "قیمت کی قسم", "Price");
  return (
    <div className="flex flex-wrap gap-field" data-sample="segmented">
      <Segmented label={label} value={tier} onChange={setTier} options={options} />
      <Segmented label={label} value="rush" onChange={() => undefined} options={options} />
      <Segmented label={label} value="normal" onChange={() => undefined} options={options} disabled />
    </div>
  );
}

/**
 * Holds the state of the choice rows. The radios, toggles and switches of the other panels need
 * none here, because they start from `defaultValue` or `defaultChecked`.
 */
export function ChoosingPage() {
  const say = useSampleText();
  // Must be one of the values in `collars`. It feeds both the radio group and the `checked` of
  // each row, so the two cannot disagree. The disabled "v" row stands outside the list and is
  // never checked.
  const [collar, setCollar] = useState("band");
  // "lining" has no choice row; it shows that the rush row leaves other entries alone. Ticking
  // rush gives ["lining", "rush"], and clearing it filters back to ["lining"]. Each change builds
  // a new array, since React ignores a state that is the same reference.
  const [extras, setExtras] = useState(["lining"]);
  const [isGift, setGift] = useState(true);
  // A finished text for each language, not a converted amount, so the three need not be worth the
  // same.
  const price = say("350,000 تومان", "350 Rs", "AED 35.00");
  // `as const` makes each row a tuple, so that value, label and detail can be taken apart as three
  // strings known to be there. The detail is either the shared price or the word for free.
  const collars = [
    ["band", say("ایستاده", "بین", "Band"), price],
    ["english", say("انگلیسی", "شرٹ کالر", "Shirt"), price],
    ["round", say("گرد", "گول", "Round"), say("بدون هزینه", "بلا قیمت", "Free")],
  ] as const;
  // Four toggle groups map this list. Their `defaultValue` is an array even for a single choice,
  // and what it holds must match a value here, or the group starts with nothing pressed.
  const periods = [
    ["day", say("روز", "دن", "Day")],
    ["week", say("هفته", "ہفتہ", "Week")],
    ["month", say("ماه", "مہینہ", "Month")],
  ] as const;
  // Each `Label` finds its control through an id such as "lining" or "today", so these ids must
  // stay unique in the whole document. The bare checkboxes and switches have no visible label and
  // are named by their state in an `aria-label`. `onValueChange` of the radio group casts to
  // `string`, which holds because every row in it has a string value.
  return (
    <>
      <Panel title="Checkbox, Switch, RadioGroup">
        <div className="flex items-center gap-group">
          <Checkbox aria-label="off" />
          <Checkbox aria-label="on" defaultChecked />
          <Checkbox aria-label="focus" defaultChecked data-shown="focus" />
          <Checkbox aria-label="invalid" aria-invalid />
          <Checkbox aria-label="disabled" defaultChecked disabled />
        </div>
        <div className="flex items-center gap-group">
          <Switch aria-label="off" />
          <Switch aria-label="on" defaultChecked />
          <Switch aria-label="small off" size="sm" />
          <Switch aria-label="small on" size="sm" defaultChecked />
          <Switch aria-label="disabled" defaultChecked disabled />
        </div>
        <div className="flex items-center gap-near">
          <Checkbox id="lining" defaultChecked />
          <Label htmlFor="lining">{say("آستر", "استر", "Lining")}</Label>
        </div>
        <div className="flex items-center gap-near">
          <Checkbox id="pocket" disabled />
          <Label htmlFor="pocket">{say("جیب مخفی", "چھپی جیب", "Hidden pocket")}</Label>
        </div>
        <RadioGroup defaultValue="today" aria-label={say("زمان", "وقت", "When")}>
          {[
            ["today", say("امروز", "آج", "Today")],
            ["tomorrow", say("فردا", "آنے والا کل", "Tomorrow")],
          ].map(([value = "", label]) => (
            <div key={value} className="flex items-center gap-near">
              <RadioGroupItem id={value} value={value} />
              <Label htmlFor={value}>{label}</Label>
            </div>
          ))}
        </RadioGroup>
      </Panel>
      <Panel title="Segmented, ToggleGroup" className="col-span-2">
        <SegmentedSample />
        <ToggleGroup defaultValue={["week"]} variant="outline" spacing={0} aria-label={say("دوره", "مدت", "Period")}>
          {periods.map(([value, label]) => (
            <ToggleGroupItem key={value} value={value}>
              {label}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
        <ToggleGroup defaultValue={["week"]} aria-label={say("دوره", "مدت", "Period")}>
          {periods.map(([value, label]) => (
            <ToggleGroupItem key={value} value={value}>
              {label}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
        <ToggleGroup
          defaultValue={["day"]}
          variant="outline"
          size="lg"
          spacing={0}
          orientation="vertical"
          aria-label={say("دوره", "مدت", "Period")}
        >
          {periods.map(([value, label]) => (
            <ToggleGroupItem key={value} value={value}>
              {label}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
        <ToggleGroup
          defaultValue={["day"]}
          size="sm"
          variant="outline"
          disabled
          aria-label={say("دوره", "مدت", "Period")}
        >
          {periods.map(([value, label]) => (
            <ToggleGroupItem key={value} value={value}>
              {label}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
      </Panel>
      <Panel title="Choice">
        <FieldGroup label={say("یقه", "گلا", "Collar")} required>
          <RadioGroup
            value={collar}
            onValueChange={(value) => setCollar(value as string)}
            aria-label={say("یقه", "گلا", "Collar")}
          >
            {collars.map(([value, label, detail]) => (
              <Choice key={value} kind="radio" value={value} checked={value === collar} label={label} detail={detail} />
            ))}
            <Choice
              kind="radio"
              value="v"
              checked={false}
              disabled
              label={say("هفت", "وی گلا", "V-neck")}
              detail={say("دیگر ارائه نمی‌شود", "اب دستیاب نہیں", "No longer offered")}
            />
          </RadioGroup>
        </FieldGroup>
        <Choice
          kind="checkbox"
          checked={isGift}
          onChange={setGift}
          label={say("بسته‌بندی هدیه", "تحفے کی پیکنگ", "Gift wrapping")}
          detail="+ 12%"
        >
          {say("روبان سرخ", "سرخ ربن", "Red ribbon")}
        </Choice>
        <Choice
          kind="checkbox"
          checked={extras.includes("rush")}
          onChange={(isOn) => setExtras(isOn ? [...extras, "rush"] : extras.filter((extra) => extra !== "rush"))}
          label={say("تحویل فوری", "فوری ڈیلیوری", "Rush delivery")}
        >
          <Latin>2026-12-30</Latin>
        </Choice>
      </Panel>
    </>
  );
}
