/*
 * Puts the floating parts of the interface on one page: dialogs, sheets, toasts, popover,
 * tooltips, menu and combobox. The long dialog, the sheets, the popover, the tooltips and the menu
 * are opened by a trigger nested in their root, with no open flag held here. The saving dialog
 * holds its own flags and a small state machine, since a confirmation inside it has to close both
 * layers. Toasts take another way, through calls to sonner from click handlers. The page component
 * itself holds no state.
 */
import { AlertDialog } from "@base-ui/react/alert-dialog";
import { Dialog as KitDialog } from "@base-ui/react/dialog";
import Clock from "lucide-react/icons/clock";
import LogOut from "lucide-react/icons/log-out";
import Trash2 from "lucide-react/icons/trash-2";
import Users from "lucide-react/icons/users";
import { useState } from "react";
import { toast } from "sonner";
import { Button } from "#ui/components/Button.tsx";
import { Combobox, ComboboxContent, ComboboxInput, ComboboxItem, ComboboxList } from "#ui/components/Combobox.tsx";
import {
  DialogCancel,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#ui/components/DropdownMenu.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import {
  Popover,
  PopoverContent,
  PopoverDescription,
  PopoverHeader,
  PopoverTitle,
  PopoverTrigger,
} from "#ui/components/Popover.tsx";
import { Sheet, SheetContent } from "#ui/components/Sheet.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/components/Tooltip.tsx";
import { Panel, useSampleText } from "#ui/gallery/frame.tsx";

/** Saves for a while and then fails. It cannot be closed meanwhile, and its confirmation opens on top of it. */
function SavingDialog() {
  const say = useSampleText();
  // Held here because two places outside the dialog's own closing change it: the plain button that
  // opens it and the confirmation's button that closes it.
  const [isOpen, setOpen] = useState(false);
  // Separate from isOpen, since the confirmation is rendered within the outer dialog's content and
  // both are open at once while the question is asked.
  const [isAsking, setAsking] = useState(false);
  // The saving value makes the dialog busy, disables both footer buttons and shows the spinner;
  // refused shows the error. The state lives outside the dialog's content, so closing and
  // reopening after a refusal still shows the error until the next save starts.
  const [state, setState] = useState<"idle" | "saving" | "refused">("idle");

  // Goes from idle or refused to saving, and on to refused when the timer ends. The button is
  // disabled during saving, so a second click cannot start an overlapping run. Trying again
  // removes the earlier error for the time of the wait.
  function save() {
    setState("saving");
    // After 1500 ms, a second and a half, the attempt ends as refused. This timer is the one way
    // out of saving; without it the dialog would stay busy.
    setTimeout(() => setState("refused"), 1500);
  }

  // The confirmation's root stands inside the outer DialogContent, which makes it a nested dialog
  // that lies over its parent. It is drawn without a close button, and keeping the note goes
  // through DialogCancel.
  return (
    <>
      <Button variant="outline" onClick={() => setOpen(true)}>
        Dialog
      </Button>
      <Dialog open={isOpen} isBusy={state === "saving"} onOpenChange={(open) => setOpen(open)}>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{say("پس گرفتن از طراح", "ڈیزائنر سے واپس لینا", "Take back from the designer")}</DialogTitle>
            <DialogDescription>
              <Latin>T3-1042-1</Latin> · {say("نرگس احمدزاده", "عائشہ صدیقی", "Aisha Siddiqui")}
            </DialogDescription>
          </DialogHeader>
          <DialogScrollBody>
            <Field label={say("یادداشت", "نوٹ", "Note")}>
              <Textarea defaultValue={say("پارچه کم آمد", "کپڑا کم پڑ گیا", "Not enough cloth")} />
            </Field>
          </DialogScrollBody>
          <DialogNotices
            error={
              state === "refused"
                ? say(
                    "شما اجازهٔ این کار را ندارید. از مدیر برند بخواهید دسترسی بدهد.",
                    "آپ کو اس کی اجازت نہیں۔ برانڈ کے منتظم سے اجازت مانگیں۔",
                    "You may not do this. Ask the brand's manager for access.",
                  )
                : undefined
            }
          />
          <DialogFooter>
            <Button variant="outline" disabled={state === "saving"} onClick={() => setAsking(true)}>
              {say("دور انداختن", "رد کریں", "Discard")}
            </Button>
            <Button disabled={state === "saving"} onClick={save}>
              {state === "saving" && <Spinner />}
              {state === "saving"
                ? say("در حال ثبت…", "محفوظ ہو رہا ہے…", "Saving…")
                : say("پس گرفتن", "واپس لیں", "Take back")}
            </Button>
          </DialogFooter>
          <AlertDialog.Root open={isAsking} onOpenChange={setAsking}>
            <DialogContent showCloseButton={false}>
              <DialogHeader>
                <DialogTitle>
                  {say("این یادداشت دور انداخته شود؟", "یہ نوٹ رد کر دیں؟", "Discard this note?")}
                </DialogTitle>
                <DialogDescription>
                  {say(
                    "دو لباس و اندازه‌هایشان پاک می‌شود و برنمی‌گردد.",
                    "دو لباس اور ان کے ناپ مٹ جائیں گے اور واپس نہیں آئیں گے۔",
                    "Two garments and their measurements go for good.",
                  )}
                </DialogDescription>
              </DialogHeader>
              <DialogFooter>
                <DialogCancel>{say("انصراف", "رہنے دیں", "Keep")}</DialogCancel>
                <Button
                  variant="destructive"
                  onClick={() => {
                    // Both flags have to fall. If this one stayed true, the confirmation would
                    // come up again as soon as the outer dialog was next opened. React batches the
                    // two calls, so both layers close in the same render.
                    setAsking(false);
                    // Sets the flag directly, without passing through the outer dialog's
                    // onOpenChange. The button that raises the question is disabled during a save,
                    // so the question cannot be raised while the dialog is busy.
                    setOpen(false);
                  }}
                >
                  <Trash2 />
                  {say("دور انداختن", "رد کریں", "Discard")}
                </Button>
              </DialogFooter>
            </DialogContent>
          </AlertDialog.Root>
        </DialogContent>
      </Dialog>
    </>
  );
}

/**
 * Tries a dialog with a long list: the rows go into the scroll body, while the header, notices and
 * footer stand outside it. No open state is held here; the opener inside the root works it.
 */
function LongDialog() {
  const say = useSampleText();
  // The rows are numbered index + 1, so they run from 1 to 40. The index can be the key because
  // the list never changes its order or length.
  return (
    <Dialog>
      <Opener name="Long dialog" />
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>{say("اندازه‌های ذخیره‌شده", "محفوظ ناپ", "Saved measurements")}</DialogTitle>
          <DialogDescription>{say("یکی را انتخاب کنید.", "ایک چنیں۔", "Choose one.")}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody>
          {Array.from({ length: 40 }, (_, index) => (
            <p key={index} className="border-b py-near">
              {say("مجلسی پاییز", "عید کا جوڑا", "Autumn suit")} <Latin>{index + 1}</Latin>
            </p>
          ))}
        </DialogScrollBody>
        <DialogNotices />
        <DialogFooter>
          <Button variant="outline">{say("انصراف", "رہنے دیں", "Cancel")}</Button>
          <Button>{say("همین را بردار", "یہی لیں", "Use this one")}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Opens the root around it: the trigger finds its dialog through React context, so it must be
 * rendered inside a Dialog or Sheet. The render prop makes the outline Button the trigger itself,
 * which avoids one button nested in another. LongDialog can use this constant although it stands
 * higher up, since the name is read on rendering, after the module has run.
 */
const Opener = ({ name }: { name: string }) => (
  <KitDialog.Trigger render={<Button variant="outline" />}>{name}</KitDialog.Trigger>
);

export function FloatingPage() {
  const say = useSampleText();
  // The strings act as item, value, key and visible text at once, so no two may be the same within
  // a language. Both comboboxes use the list; the first starts with cloths[0], and ?? null turns a
  // missing first entry into no selection.
  const cloths = [
    say("کرپ مازراتی سرمه‌ای", "نیوی لان", "Navy crêpe"),
    say("کرپ حریر کرم", "کریم ریشم", "Cream silk"),
    say("مخمل زرشکی", "سرخ مخمل", "Crimson velvet"),
  ];
  // The sheets come from a list of four sides, and as const keeps those as literal types instead
  // of plain strings. The second combobox is inline and held open, so its list stands directly in
  // the panel without ComboboxContent. Sonner does not time out a loading toast, so that one stays
  // until it is dismissed.
  return (
    <>
      <Panel title="Dialog, AlertDialog, Sheet" className="col-span-2">
        <div className="flex flex-wrap gap-near">
          <SavingDialog />
          <LongDialog />
          {(["right", "left", "top", "bottom"] as const).map((side) => (
            <Sheet key={side}>
              <Opener name={`Sheet ${side}`} />
              <SheetContent side={side}>
                <DialogTitle>{say("میان‌برها", "شارٹ کٹ", "Shortcuts")}</DialogTitle>
                <div className="flex justify-between">
                  {say("سفارش تازه", "نیا آرڈر", "New order")} <Kbd>F1</Kbd>
                </div>
              </SheetContent>
            </Sheet>
          ))}
        </div>
      </Panel>
      <Panel title="Toast" className="col-span-2">
        <div className="flex flex-wrap gap-near">
          <Button
            variant="outline"
            onClick={() => {
              // One click raises three toasts, so a plain one, a success and an error can be seen
              // together.
              toast(say("در حال فرستادن به چاپگر", "پرنٹر کو بھیجا جا رہا ہے", "Sending to the printer"));
              toast.success(say("رسید ثبت شد.", "رسید محفوظ ہو گئی۔", "Receipt saved."));
              // A duration of 60_000 ms keeps the error up for a minute, far longer than sonner's
              // default of a few seconds, which leaves time to look at the description and the
              // action. The action's own handler does nothing; sonner closes the toast after the
              // click.
              toast.error(say("چاپگر پاسخ نداد.", "پرنٹر نے جواب نہیں دیا۔", "The printer did not answer."), {
                description: say("کاغذ و کابل را ببینید.", "کاغذ اور تار دیکھیں۔", "Check paper and cable."),
                duration: 60_000,
                action: { label: say("دوباره", "دوبارہ", "Retry"), onClick: () => undefined },
              });
            }}
          >
            Toasts
          </Button>
          <Button
            variant="outline"
            onClick={() =>
              toast.warning(say("کاغذ رو به پایان است.", "کاغذ ختم ہونے والا ہے۔", "Paper is running low."))
            }
          >
            Warning
          </Button>
          <Button variant="outline" onClick={() => toast.loading(say("در حال چاپ…", "چھپ رہا ہے…", "Printing…"))}>
            Loading
          </Button>
        </div>
      </Panel>
      <Panel title="Popover, Tooltip, DropdownMenu" className="col-span-2">
        <div className="flex flex-wrap gap-near">
          <Popover>
            <PopoverTrigger render={<Button variant="outline" />}>Popover</PopoverTrigger>
            <PopoverContent>
              <PopoverHeader>
                <PopoverTitle>{say("همگام‌سازی", "ہم آہنگی", "Sync")}</PopoverTitle>
                <PopoverDescription>
                  {say("همه چیز فرستاده شده است.", "سب کچھ بھیجا جا چکا ہے۔", "Everything has been sent.")}
                </PopoverDescription>
              </PopoverHeader>
              <Button size="sm">{say("حالا همگام کن", "ابھی ہم آہنگ کریں", "Sync now")}</Button>
            </PopoverContent>
          </Popover>
          <Tooltip>
            <TooltipTrigger render={<Button variant="outline" />}>Tooltip</TooltipTrigger>
            <TooltipContent>
              {say("یافتن سفارش", "آرڈر ڈھونڈیں", "Find an order")} <Kbd>Ctrl+K</Kbd>
            </TooltipContent>
          </Tooltip>
          <Tooltip>
            <TooltipTrigger render={<Button variant="outline" />}>Tooltip beside</TooltipTrigger>
            <TooltipContent side="inline-end">{say("سفارش‌ها", "آرڈر", "Orders")}</TooltipContent>
          </Tooltip>
          <DropdownMenu>
            <DropdownMenuTrigger render={<Button variant="outline" />}>Menu</DropdownMenuTrigger>
            <DropdownMenuContent className="min-w-64">
              <DropdownMenuGroup>
                <DropdownMenuItem>
                  <Clock />
                  {say("ساعت ورود و خروج", "حاضری", "Clock in and out")}
                  <Kbd className="ms-auto">Ctrl+T</Kbd>
                </DropdownMenuItem>
                <DropdownMenuItem disabled>
                  <Users />
                  {say("تعویض کارمند", "عملہ بدلیں", "Switch staff")}
                  <Kbd className="ms-auto">Ctrl+U</Kbd>
                </DropdownMenuItem>
                <DropdownMenuItem inset>{say("دستمزد من", "میری اجرت", "My pay")}</DropdownMenuItem>
              </DropdownMenuGroup>
              <DropdownMenuSeparator />
              <DropdownMenuItem variant="destructive">
                <LogOut className="mirrored" />
                {say("خروج", "باہر نکلیں", "Sign out")}
              </DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
        </div>
      </Panel>
      <Panel title="Combobox" className="col-span-2">
        <Combobox items={cloths} defaultValue={cloths[0] ?? null}>
          <ComboboxInput
            showClear
            aria-label={say("پارچه", "کپڑا", "Cloth")}
            placeholder={say("نام پارچه", "کپڑے کا نام", "Cloth")}
          />
          <ComboboxContent>
            <ComboboxList>
              {(cloth: string) => (
                <ComboboxItem key={cloth} value={cloth}>
                  {cloth}
                </ComboboxItem>
              )}
            </ComboboxList>
          </ComboboxContent>
        </Combobox>
        <Combobox items={cloths} inline open autoHighlight>
          <ComboboxInput
            showTrigger={false}
            showClear
            aria-label={say("پارچه", "کپڑا", "Cloth")}
            placeholder={say("نام پارچه", "کپڑے کا نام", "Cloth")}
          />
          <ComboboxList>
            {(cloth: string) => (
              <ComboboxItem key={cloth} value={cloth}>
                {cloth}
              </ComboboxItem>
            )}
          </ComboboxList>
        </Combobox>
      </Panel>
    </>
  );
}
