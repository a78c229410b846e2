/*
 * Draws the gallery page for the boxes that people type or choose in: text, selects, money,
 * measurements and steppers. The money, entry and stepper inputs are controlled, so each is
 * wrapped in a small sample component that holds its value and prints it underneath as the input
 * reported it. The plain text inputs use `defaultValue` and need no such wrapper. The page itself
 * holds the state of the one select that works and the record of refused amounts, which it shares
 * with the money inputs through a scope.
 */
import Search from "lucide-react/icons/search";
import { useState } from "react";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Input, Textarea } from "#ui/components/Input.tsx";
import { InputGroup, InputGroupAddon, InputGroupButton, InputGroupInput } from "#ui/components/InputGroup.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { MoneyRefusalScope, useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { Panel, useBrand, useSampleText } from "#ui/gallery/frame.tsx";

/**
 * Holds the amount of one money input. `Partial` makes the input's props optional, and the second
 * half of the type demands the currency and the label again. `value` and `onChange` come after the
 * spread, so a caller cannot replace the sample's own state. The `data-sample` name is built from
 * the currency alone, so it repeats when the brand uses one of the four currencies that the page
 * also shows by name.
 */
function MoneySample({
  initial,
  ...props
}: Partial<MoneyInputProps> & { initial?: number; currencyCode: CurrencyCode; label: string }) {
  // `initial` counts only on the first render; a later change of the prop does not reach the
  // input. Without it the amount starts as `undefined`, as in the USD sample.
  const [amount, setAmount] = useState(initial);
  // The output prints the bare number, so 4_800_000 appears as 4800000 whatever the input makes of
  // it. `??` and not `||`: an amount of 0 must show as 0, and only a missing one as a dash.
  return (
    <div data-sample={`money-${props.currencyCode}`}>
      <MoneyInput {...props} value={amount} onChange={setAmount} />
      <output className="text-2xs text-muted-foreground">{amount ?? "—"}</output>
    </div>
  );
}

/**
 * Holds the value of one measurement input. The props are handed on by name instead of spread,
 * because `label` has to arrive as `aria-label`.
 */
function EntrySample({
  initial,
  ...props
}: {
  /**
   * Left out for the sleeve, which starts empty to go with its error that the measurement is
   * needed.
   */
  initial?: number;
  /**
   * Only a word to this sample: when the language changes it from "cm" to another unit, the number
   * is not converted and the chest still starts at 102.
   */
  unit: string;
  /**
   * When it is missing, the `data-sample` name counts it as decimal: the chest, sleeve and
   * shoulder are all `entry-decimal`, and the waist is `entry-fraction`. The waist starts at
   * 32.375, which is exactly 32 3/8.
   */
  measurementStyle?: "decimal" | "fraction";
  /**
   * Marks the input only. The message comes from the `error` of the field around it, so a sample
   * of a failed entry sets both.
   */
  invalid?: boolean;
  label: string;
}) {
  const [value, setValue] = useState(initial);
  // As in the money sample, a value of 0 prints as 0 and an absent one as a dash.
  return (
    <div data-sample={`entry-${props.measurementStyle ?? "decimal"}`}>
      <NumberEntryInput
        unit={props.unit}
        measurementStyle={props.measurementStyle}
        invalid={props.invalid}
        aria-label={props.label}
        value={value}
        onChange={setValue}
      />
      <output className="text-2xs text-muted-foreground">{value ?? "—"}</output>
    </div>
  );
}

/**
 * Holds the value of one stepper. Its props have the names that `NumberStepper` takes, so they are
 * spread, with the sample's own value and setter last.
 */
function StepperSample({
  initial,
  ...props
}: {
  /**
   * Required, unlike in the other two samples, so the value is a number from the start and the
   * output needs no dash.
   */
  initial: number;
  /**
   * The cloth sample uses 0.01, the smallest amount above zero that its two decimals can express.
   */
  min: number;
  /**
   * The cloth sample leaves it out and so passes no upper limit, while the pieces stop at 12.
   */
  max?: number;
  /**
   * Ends the `data-sample` name, with 0 when it is missing: the cloth is `stepper-2`, and both
   * samples of pieces are `stepper-0`.
   */
  precision?: number;
  disabled?: boolean;
  label: string;
}) {
  const [value, setValue] = useState(initial);
  return (
    <div data-sample={`stepper-${props.precision ?? 0}`}>
      <NumberStepper {...props} value={value} onChange={setValue} />
      <output className="text-2xs text-muted-foreground">{value}</output>
    </div>
  );
}

/**
 * Keeps at page level only what more than one element reads; each amount, measurement and count
 * stays inside its sample, so a change there renders that sample alone.
 */
export function BoxesPage() {
  const say = useSampleText();
  // Used by the disabled money input and the large amount. The other money samples name their
  // currency, so that they stay the same under every brand.
  const { currencyCode } = useBrand();
  // Created here and not inside the scope, because the page itself reads `anyRefused` to show the
  // alert below the inputs. The inputs must stay inside `MoneyRefusalScope` to share this record.
  const refusals = useMoneyRefusals();
  // Must be the `value` of one of the `lines`. Only the first select changes it; the invalid and
  // the disabled one have a fixed value and ignore a choice.
  const [work, setWork] = useState("womens");
  const name = say("نام", "نام", "Name");
  const person = say("شیرین بهرامی", "عائشہ صدیقی", "Aisha Siddiqui");
  // The three selects share these options. The values do not depend on the language, so the choice
  // survives a change of it, while the labels follow it. The last label is long on purpose, to
  // show how the select copes with a text wider than its box.
  const lines = [
    { value: "tappe", label: say("تپه", "تپّے", "Tappe") },
    { value: "womens", label: say("دوخت زنانه", "زنانہ سلائی", "Women's tailoring") },
    { value: "mens", label: say("دوخت مردانه", "مردانہ سلائی", "Men's tailoring") },
    {
      value: "retail",
      label: say(
        "فروش کالا و پارچه‌های متری با نام خیلی بلند",
        "کپڑے اور سامان کی فروخت، بہت لمبے نام کے ساتھ",
        "Goods and cloth by the metre, with a very long name",
      ),
    },
  ];
  // Serves twice for each sample, as the visible label of the field and as the label handed to the
  // input.
  const amount = say("مبلغ", "رقم", "Amount");
  // The search icon and the key hint are `aria-hidden`, so the input beside them has its own
  // `aria-label`. The code input is set to `ltr`, or the parts of "T3-0046" could change places in
  // a right-to-left page. In the list of currencies the same -1_080_000 goes through `money` with
  // each code, which shows how sign and format differ for one number. The large amount styles the
  // first direct `span` inside `MoneyText`, so it depends on the markup of that component.
  return (
    <>
      <Panel title="Input, Textarea in Field">
        <Field
          label={name}
          required
          hint={say("همان‌طور که صدایش می‌زنند", "جیسے انہیں پکارا جاتا ہے", "As people call them")}
        >
          <Input placeholder={say("نام و نام خانوادگی", "پورا نام", "First and last name")} />
        </Field>
        <Field label={name}>
          <Input defaultValue={person} data-shown="hover" />
        </Field>
        <Field label={name}>
          <Input defaultValue={person} data-shown="focus" />
        </Field>
        <Field label={say("نام لاتین", "انگریزی نام", "Persian name")}>
          <Input defaultValue={say("Shirin Bahrami (VIP)", "Ayesha Siddiqui (VIP)", "شیرین بهرامی (VIP)")} />
        </Field>
        <Field
          label={say("شماره تلفن", "فون نمبر", "Phone")}
          required
          error={say("شماره کامل نیست.", "نمبر پورا نہیں ہے۔", "The number isn't complete.")}
        >
          <Input type="tel" aria-invalid defaultValue="0912 348" />
        </Field>
        <Field label={say("نشانی", "پتہ", "Address")}>
          <Input disabled defaultValue={say("خیابان ولیعصر", "لبرٹی مارکیٹ", "Al Wasl Road")} />
        </Field>
        <Field label={say("شهر", "شہر", "City")}>
          <Input suggestions={[say("تهران", "لاہور", "Dubai"), say("شیراز", "کراچی", "Sharjah")]} />
        </Field>
        <Field label={say("یادداشت", "نوٹ", "Note")}>
          <Textarea
            defaultValue={say(
              "آستر نخی؛ جیب مخفی سمت راست",
              "سوتی استر؛ دائیں طرف چھپی جیب",
              "Cotton lining; hidden pocket on the right",
            )}
          />
        </Field>
      </Panel>
      <Panel title="InputGroup, FormSelect">
        <InputGroup>
          <InputGroupAddon aria-hidden>
            <Search />
          </InputGroupAddon>
          <InputGroupInput
            aria-label={say("جست‌وجو", "تلاش", "Search")}
            placeholder={say("شماره یا نام", "نمبر یا نام", "Number or name")}
          />
          <InputGroupAddon align="inline-end" aria-hidden>
            <Kbd>Ctrl+F</Kbd>
          </InputGroupAddon>
        </InputGroup>
        <InputGroup>
          <InputGroupInput dir="ltr" aria-label={say("کد", "کوڈ", "Code")} defaultValue="T3-0046" />
          <InputGroupAddon align="inline-end">
            <InputGroupButton>{say("کپی", "نقل", "Copy")}</InputGroupButton>
          </InputGroupAddon>
        </InputGroup>
        <InputGroup>
          <InputGroupAddon align="block-start">
            {say("پیام به مشتری", "گاہک کو پیغام", "Message to the customer")}
          </InputGroupAddon>
          <InputGroupInput
            aria-label={say("پیام", "پیغام", "Message")}
            defaultValue={say("سفارش شما آماده است.", "آپ کا آرڈر تیار ہے۔", "Your order is ready.")}
          />
        </InputGroup>
        <Field label={say("نوع کار", "کام کی قسم", "Kind of work")} required>
          <FormSelect
            value={work}
            onValueChange={setWork}
            options={lines}
            placeholder={say("انتخاب کنید", "چنیں", "Choose")}
          />
        </Field>
        <Field
          label={say("نوع کار", "کام کی قسم", "Kind of work")}
          error={say("نوع کار را انتخاب کنید.", "کام کی قسم چنیں۔", "Choose the kind of work.")}
        >
          <FormSelect
            invalid
            value=""
            onValueChange={() => undefined}
            options={lines}
            placeholder={say("انتخاب کنید", "چنیں", "Choose")}
          />
        </Field>
        <Field label={say("نوع کار", "کام کی قسم", "Kind of work")}>
          <FormSelect disabled value="mens" onValueChange={() => undefined} options={lines} />
        </Field>
        <FieldGroup
          label={say("نام و نشان", "نام و پتہ", "Name and address")}
          required
          error={say("یکی از این دو لازم است.", "ان میں سے ایک ضروری ہے۔", "One of the two is needed.")}
        >
          <div className="grid grid-cols-2 items-start gap-near">
            <Field label={name}>
              <Input />
            </Field>
            <Field reserveLabel>
              <Input aria-label={say("نشان", "پتہ", "Address")} />
            </Field>
          </div>
        </FieldGroup>
      </Panel>
      <Panel title="MoneyInput">
        <MoneyRefusalScope refusals={refusals}>
          <Field label={amount}>
            <MoneySample currencyCode="IRT" label={amount} initial={4_800_000} />
          </Field>
          <Field label={amount}>
            <MoneySample currencyCode="PKR" label={amount} invalid initial={14_500} />
          </Field>
          <Field label={amount}>
            <MoneySample currencyCode="AED" label={amount} initial={1250} />
          </Field>
          <Field label={amount}>
            <MoneySample currencyCode="USD" label={amount} />
          </Field>
          <Field label={amount}>
            <MoneySample currencyCode={currencyCode} label={amount} disabled initial={220_000} />
          </Field>
          {refusals.anyRefused && (
            <Alert variant="destructive">
              {say(
                "ابتدا مبلغی را که قرمز شده درست کنید",
                "پہلے سرخ نشان والی رقم درست کریں",
                "Fix the amount marked in red first",
              )}
            </Alert>
          )}
        </MoneyRefusalScope>
        <dl className="grid gap-tight text-sm">
          {(["IRT", "PKR", "USD", "AED"] as const).map((code) => (
            <div key={code} className="flex justify-between">
              <dt>
                <Latin>{code}</Latin>
              </dt>
              <dd>
                <MoneyText money={money(-1_080_000, code)} />
              </dd>
            </div>
          ))}
        </dl>
        <p className="text-end">
          <MoneyText className="text-3xl [&>span:first-child]:font-figure" money={money(10_800_000, currencyCode)} />
        </p>
      </Panel>
      <Panel title="NumberEntryInput, NumberStepper">
        <div className="grid grid-cols-2 items-start gap-field">
          <Field label={say("دور سینه", "چھاتی", "Chest")} required>
            <EntrySample unit={say("سانت", "انچ", "cm")} initial={102} label={say("دور سینه", "چھاتی", "Chest")} />
          </Field>
          <Field label={say("دور کمر", "کمر", "Waist")}>
            <EntrySample
              measurementStyle="fraction"
              unit={say("اینچ", "انچ", "in")}
              initial={32.375}
              label={say("دور کمر", "کمر", "Waist")}
            />
          </Field>
          <Field
            label={say("قد آستین", "آستین", "Sleeve")}
            error={say("این اندازه لازم است.", "یہ ناپ ضروری ہے۔", "This measurement is needed.")}
          >
            <EntrySample invalid unit={say("سانت", "انچ", "cm")} label={say("قد آستین", "آستین", "Sleeve")} />
          </Field>
          <Field label={say("سرشانه", "کندھا", "Shoulder")}>
            <EntrySample unit={say("سانت", "انچ", "cm")} initial={17.5} label={say("سرشانه", "کندھا", "Shoulder")} />
          </Field>
        </div>
        <Field label={say("تعداد", "تعداد", "Pieces")}>
          <StepperSample initial={2} min={1} max={12} label={say("تعداد", "تعداد", "Pieces")} />
        </Field>
        <Field label={say("پارچه", "کپڑا", "Cloth")}>
          <StepperSample initial={2.75} min={0.01} precision={2} label={say("پارچه", "کپڑا", "Cloth")} />
        </Field>
        <StepperSample initial={1} min={1} disabled label={say("تعداد", "تعداد", "Pieces")} />
      </Panel>
    </>
  );
}
