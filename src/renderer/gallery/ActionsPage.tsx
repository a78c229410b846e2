/*
 * Draws one gallery page of buttons, alerts, badges, cards and facts with sample content, so that
 * their looks can be compared side by side. The texts come from `useSampleText`, and the button
 * matrix is built from two lists, the variants as rows and the states as columns. The page keeps
 * no state of its own and its buttons have no click handlers, so what it shows changes only with
 * what the hook returns.
 */
import Check from "lucide-react/icons/check";
import CircleCheck from "lucide-react/icons/circle-check";
import Info from "lucide-react/icons/info";
import OctagonX from "lucide-react/icons/octagon-x";
import Pause from "lucide-react/icons/pause";
import Printer from "lucide-react/icons/printer";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import X from "lucide-react/icons/x";
import { Alert, AlertDescription, AlertTitle } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { Card, CardContent, CardHeader, CardTitle } from "#ui/components/Card.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { SectionHeading } from "#ui/components/SectionHeading.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { Panel, useSampleText } from "#ui/gallery/frame.tsx";

/**
 * These are the columns drawn through the `data-shown` attribute: the button is not really
 * hovered, pressed or focused, which lets all four looks stand next to each other. Disabled and
 * working are not in the list because they use the real `disabled` prop. A state added here also
 * needs one more column in the grid below, whose count is written out by hand.
 */
const STATES = ["rest", "hover", "active", "focus"] as const;

/**
 * The component only lays out panels in a fragment, so the grid that `col-span-2` and `col-span-3`
 * refer to belongs to whatever renders the page.
 */
export function ActionsPage() {
  // `say` takes the same text in Persian, Urdu and English, in that order, and gives back one
  // string. Keep the order in every call, because the arguments are all plain strings and the type
  // checker cannot notice a swap.
  const say = useSampleText();
  // The type makes each entry a pair of variant and label; without it both would widen to
  // `string`, and the variant would no longer fit the button's prop. `NonNullable` removes the
  // `undefined` of the optional prop, since the variant is also printed and used in React keys, so
  // it must be unique here. The type does not demand that every variant is listed: one added to
  // `Button` has to be added here by hand.
  const buttons: [NonNullable<ButtonProps["variant"]>, string][] = [
    ["default", say("ثبت سفارش", "آرڈر لیں", "Take order")],
    ["outline", say("چاپ پیش‌فاکتور", "پری بل چھاپیں", "Print pre-bill")],
    ["secondary", say("پیش‌نمایش باز", "جھلک کھلی", "Preview open")],
    ["ghost", say("همگام‌سازی", "ہم آہنگ کریں", "Sync")],
    ["destructive", say("لغو سفارش", "آرڈر منسوخ کریں", "Cancel order")],
    ["link", say("برگرداندن", "واپس کریں", "Put back")],
  ];
  // One label for the whole working column, so that its buttons differ only in their variant. It
  // stands beside a spinner in a button that is also disabled.
  const working = say("در حال ثبت…", "محفوظ ہو رہا ہے…", "Saving…");
  // The three text sizes share this word, so that a difference in width comes from the size and
  // not from the text.
  const save = say("ذخیره", "محفوظ کریں", "Save");
  // The matrix has seven columns, `auto` for the variant's name and six equal ones: four states,
  // disabled and working. Each variant returns an array of seven cells without a wrapper, so that
  // all of them are direct children of the grid; six variants give 42 cells. A missing cell would
  // shift every later row. The cells need their own keys because they come from arrays. Further
  // down, the buttons that hold only an icon carry an `aria-label`, as they have no text to be
  // named by, and a bare `aria-pressed` means true.
  return (
    <>
      <Panel title="Button: every variant in every state" className="col-span-3">
        <div className="grid grid-cols-[auto_repeat(6,1fr)] items-center justify-items-start gap-field">
          {buttons.map(([variant, label]) => [
            <Latin key={variant} className="text-2xs">
              {variant}
            </Latin>,
            ...STATES.map((state) => (
              <Button key={`${variant}-${state}`} variant={variant} data-shown={state}>
                {label}
              </Button>
            )),
            <Button key={`${variant}-disabled`} variant={variant} disabled>
              {label}
            </Button>,
            <Button key={`${variant}-working`} variant={variant} disabled>
              <Spinner />
              {working}
            </Button>,
          ])}
        </div>
      </Panel>
      <Panel title="Alert">
        <Alert>
          <Info />
          <AlertTitle>
            {say("اول نوع کار را انتخاب کنید.", "پہلے کام کی قسم چنیں۔", "Choose the kind of work first.")}
          </AlertTitle>
        </Alert>
        <Alert variant="warning" role="status">
          <TriangleAlert />
          <AlertTitle>
            {say(
              "چاپ روی این پایانه متوقف است.",
              "اس ٹرمینل پر چھپائی رکی ہوئی ہے۔",
              "Printing is paused on this till.",
            )}
          </AlertTitle>
          <AlertDescription>
            {say(
              "سفارش‌ها ثبت و بعداً چاپ می‌شوند.",
              "آرڈر محفوظ ہوں گے اور بعد میں چھپیں گے۔",
              "Orders are saved and print later.",
            )}
          </AlertDescription>
        </Alert>
        <Alert variant="success" role="status">
          <CircleCheck />
          {say("اطلاعات مشتری ذخیره شد.", "گاہک کی معلومات محفوظ ہو گئیں۔", "Customer saved.")}
        </Alert>
        <Alert variant="destructive">
          <OctagonX />
          <AlertTitle>{say("ثبت انجام نشد.", "محفوظ نہیں ہوا۔", "Not saved.")}</AlertTitle>
          <AlertDescription>
            {say(
              "شخص دیگری این را تغییر داده است. صفحه را دوباره باز کنید و از نو تلاش کنید.",
              "کسی اور نے اسے بدل دیا ہے۔ صفحہ دوبارہ کھول کر پھر کوشش کریں۔",
              "Someone else has changed this. Open the page again and retry.",
            )}
          </AlertDescription>
        </Alert>
        <Alert variant="default" role="status">
          <Pause />
          {say("دو سفارش نگه‌داشته دارید.", "آپ کے دو آرڈر روکے ہوئے ہیں۔", "You have two parked orders.")}
        </Alert>
      </Panel>
      <Panel title="Button: sizes" className="col-span-2">
        <div className="flex flex-wrap items-center gap-field">
          <Button size="lg">
            {say("ثبت سفارش", "آرڈر لیں", "Take order")}
            <Kbd>F10</Kbd>
          </Button>
          <Button>{save}</Button>
          <Button size="sm">{save}</Button>
          <Button size="xs">{save}</Button>
          <Button size="icon" variant="outline" aria-label={say("چاپ", "چھاپیں", "Print")}>
            <Printer />
          </Button>
          <Button size="icon-sm" variant="ghost" aria-label={say("بستن", "بند کریں", "Close")}>
            <X />
          </Button>
          <Button variant="outline" aria-pressed>
            {say("پیش‌نمایش چاپ", "چھپائی کا جائزہ", "Print preview")}
          </Button>
          <Button variant="outline">
            {say("سفارش‌های نگه‌داشته", "روکے ہوئے آرڈر", "Parked orders")} <Kbd>F7</Kbd>
          </Button>
        </div>
      </Panel>
      <Panel title="Badge" className="col-span-2">
        <div className="flex flex-wrap items-center gap-field">
          <Badge>3</Badge>
          <Badge variant="secondary">{say("در انتظار", "انتظار میں", "Waiting")}</Badge>
          <Badge variant="outline">{say("سطح 2", "درجہ 2", "Level 2")}</Badge>
          <Badge variant="ghost">{say("بایگانی", "محفوظ شدہ", "Archived")}</Badge>
          <Badge variant="link">{say("سابقه", "ریکارڈ", "History")}</Badge>
          <Badge variant="success">
            <Check />
            {say("وصل", "منسلک", "Online")}
          </Badge>
          <Badge variant="warning">{say("باقی‌مانده", "بقایا", "Still owes")}</Badge>
          <Badge variant="destructive">{say("لغوشده", "منسوخ", "Cancelled")}</Badge>
          <Badge variant="info">{say("با طراح", "ڈیزائنر کے پاس", "With designer")}</Badge>
        </div>
      </Panel>
      <Panel title="Card, SectionHeading, Separator" className="col-span-2">
        <SectionHeading
          title={say("پشتیبان‌گیری", "بیک اپ", "Backups")}
          intro={say(
            "هر شب یک نسخه روی این رایانه می‌ماند.",
            "ہر رات ایک نقل اس کمپیوٹر پر رہتی ہے۔",
            "Every night a copy stays on this computer.",
          )}
        />
        <Separator />
        <Card>
          <CardHeader>
            <CardTitle render={<h1 />}>{say("سفارش 1042", "آرڈر 1042", "Order 1042")}</CardTitle>
          </CardHeader>
          <CardContent>{say("نرگس احمدزاده", "عائشہ صدیقی", "Aisha Siddiqui")}</CardContent>
        </Card>
        <Card size="sm">
          <CardHeader>
            <CardTitle>{say("جمع‌وجور", "چھوٹا", "Small")}</CardTitle>
          </CardHeader>
          <CardContent className="flex h-6 items-center gap-field">
            {say("شلوار راسته", "سیدھی شلوار", "Straight trousers")}
            <Separator orientation="vertical" />
            {say("بدون چاک", "بغیر چاک", "No slit")}
          </CardContent>
        </Card>
      </Panel>
      <Panel title="Fact" className="col-span-2">
        <Fact label={say("در انتظار ارسال", "بھیجے جانے کے منتظر", "Waiting to send")} value={<Latin>4</Latin>} />
        <Fact
          label={say("ردشده", "رد شدہ", "Refused")}
          value={<Latin>1</Latin>}
          tone="destructive"
          note={say("دوباره تلاش نمی‌شود.", "دوبارہ کوشش نہیں ہوگی۔", "Not tried again.")}
        />
      </Panel>
    </>
  );
}
