/*
 * Shows the parts that build up a page: sidebar, empty state, loading placeholders, table and
 * collapsible sections, filled with sample text and amounts. The sidebar appears twice, once
 * starting open and once collapsed, and each copy holds its own open state, so they move
 * separately. The page's own state serves the first collapsible section, while the second is fixed
 * shut. Language decides the side of the sidebar, and the brand supplies the currency for the
 * table.
 */
import ClipboardList from "lucide-react/icons/clipboard-list";
import House from "lucide-react/icons/house";
import Plus from "lucide-react/icons/plus";
import Shirt from "lucide-react/icons/shirt";
import Users from "lucide-react/icons/users";
import { useState } from "react";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import {
  SidebarContent,
  SidebarFooter,
  SidebarGroup,
  SidebarGroupContent,
  SidebarGroupLabel,
  SidebarHeader,
  SidebarInset,
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
  SidebarRail,
  SidebarTrigger,
} from "#ui/components/Sidebar.tsx";
import { Sidebar, SidebarProvider } from "#ui/components/SidebarFrame.tsx";
import { Skeleton } from "#ui/components/Skeleton.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import { Panel, useBrand, useSampleText } from "#ui/gallery/frame.tsx";
import { useLanguage } from "#ui/strings/language.tsx";

/**
 * Draws one sidebar in a frame of fixed height. The startsOpen prop only seeds the state;
 * afterwards the provider reports changes through onOpenChange, and a new prop value would not
 * open or close it.
 */
function SidebarSample({ startsOpen }: { startsOpen: boolean }) {
  const say = useSampleText();
  // The sidebar takes a physical side, so the reading direction is turned into one: rtl gives
  // right, anything else gives left.
  const { direction } = useLanguage();
  const [isOpen, setOpen] = useState(startsOpen);
  // The order matters: index 1 is drawn as the active entry and index 2 carries the data-shown
  // mark for focus. The label is also the key and the tooltip, so labels must differ within a
  // language. With as const each pair stays a tuple, so Icon and label get their own types when
  // taken apart.
  const entries = [
    [House, say("خانه", "ہوم", "Home")],
    [ClipboardList, say("سفارش‌ها", "آرڈر", "Orders")],
    [Users, say("مشتریان", "گاہک", "Customers")],
    [Shirt, say("لباس‌ها", "لباس", "Garments")],
  ] as const;
  // The two custom properties set this sample's widths, 12rem and, for the icon form, 3.5rem. The
  // header entry is rendered as a div, so it takes the menu button's place without being a button
  // element.
  return (
    <SidebarProvider
      open={isOpen}
      onOpenChange={setOpen}
      className="h-72 overflow-hidden rounded-card border"
      style={{ "--sidebar-width": "12rem", "--sidebar-width-icon": "3.5rem" }}
    >
      <Sidebar side={direction === "rtl" ? "right" : "left"} collapsible="icon">
        <SidebarHeader>
          <SidebarMenu>
            <SidebarMenuItem>
              <SidebarMenuButton size="lg" render={<div />}>
                <Shirt />
                <span className="font-title">{say("خیاطی نور", "نور ٹیلرز", "Noor Tailors")}</span>
              </SidebarMenuButton>
            </SidebarMenuItem>
          </SidebarMenu>
        </SidebarHeader>
        <SidebarContent>
          <SidebarGroup>
            <SidebarGroupLabel>{say("اصلی", "اہم", "Main")}</SidebarGroupLabel>
            <SidebarGroupContent>
              <SidebarMenu>
                {entries.map(([Icon, label], index) => (
                  <SidebarMenuItem key={label}>
                    <SidebarMenuButton
                      isActive={index === 1}
                      tooltip={label}
                      data-shown={index === 2 ? "focus" : undefined}
                    >
                      <Icon />
                      <span>{label}</span>
                    </SidebarMenuButton>
                  </SidebarMenuItem>
                ))}
              </SidebarMenu>
            </SidebarGroupContent>
          </SidebarGroup>
        </SidebarContent>
        <SidebarFooter />
        <SidebarRail />
      </Sidebar>
      <SidebarInset className="p-near">
        <SidebarTrigger />
      </SidebarInset>
    </SidebarProvider>
  );
}

export function LayoutPage() {
  const say = useSampleText();
  // Goes into money with each table amount, so the column follows the current brand.
  const { currencyCode } = useBrand();
  // Drives the first collapsible section: onToggle flips the value, which goes back in through
  // open. The second section has a constant false and an empty handler, so it stays shut.
  const [isOpen, setOpen] = useState(true);
  // Three names, used twice over in the table to give six rows. Names therefore repeat and cannot
  // serve as keys, which is why the rows use their index.
  const people = [
    say("نرگس احمدزاده", "عائشہ صدیقی", "Aisha Siddiqui"),
    say("شیرین بهرامی", "ثنا خان", "Sana Khan"),
    say("زهرا موسوی", "مریم علی", "Maryam Ali"),
  ];
  // Table amounts shrink by a factor of seven per row, so the column shows numbers of different
  // lengths: 6,400,000, then 914,285, 130,612, 18,658, 2,665 and 380. The | 0 cuts off the
  // fraction, as in 914,285.71 for the second row; it works on 32-bit integers, so an amount of
  // 2,147,483,648 or more would wrap. The index also ends the garment number, from T3-1040-1 to
  // T3-1045-1. Index 1, the second row, is marked as selected.
  return (
    <>
      <Panel title="Sidebar" className="col-span-2">
        <div className="grid grid-cols-2 gap-field">
          <SidebarSample startsOpen />
          <SidebarSample startsOpen={false} />
        </div>
      </Panel>
      <Panel title="Empty">
        <Empty>
          <EmptyHeader>
            <Shirt />
            <EmptyTitle>{say("هنوز لباسی نیست", "ابھی کوئی لباس نہیں", "No garment yet")}</EmptyTitle>
            <EmptyDescription>
              {say(
                "لباس اول را اضافه کنید تا قیمت آن را ببینید.",
                "پہلا لباس شامل کریں تاکہ قیمت نظر آئے۔",
                "Add the first garment to see its price.",
              )}
            </EmptyDescription>
          </EmptyHeader>
          <EmptyContent>
            <Button>
              <Plus />
              {say("لباس تازه", "نیا لباس", "New garment")}
            </Button>
          </EmptyContent>
        </Empty>
      </Panel>
      <Panel title="Skeleton, Spinner">
        <Skeleton className="w-full" />
        <Skeleton className="w-2/3" />
        <Skeleton className="w-1/2" />
        <p className="flex items-center gap-near text-muted-foreground">
          <Spinner /> {say("در حال بارگذاری…", "لوڈ ہو رہا ہے…", "Loading…")}
        </p>
      </Panel>
      <Panel title="Table" className="col-span-2">
        <div className="h-52">
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>{say("لباس", "لباس", "Garment")}</TableHead>
                <TableHead>{say("مشتری", "گاہک", "Customer")}</TableHead>
                <TableHead className="text-right">{say("مبلغ", "رقم", "Amount")}</TableHead>
                <TableHead />
              </TableRow>
            </TableHeader>
            <TableBody>
              {[...people, ...people].map((person, index) => (
                // oxlint-disable-next-line react/no-array-index-key -- sample rows have no other name
                <TableRow key={index} data-state={index === 1 ? "selected" : undefined}>
                  <TableCell>
                    <Latin className="font-mono text-xs">T3-104{index}-1</Latin>
                  </TableCell>
                  <TableCell>{person}</TableCell>
                  <TableCell className="text-right">
                    <MoneyText money={money((6_400_000 / 7 ** index) | 0, currencyCode)} />
                  </TableCell>
                  <TableCell className="text-end whitespace-nowrap">
                    <Button size="sm">{say("تمام شد", "ہو گیا", "Done")}</Button>{" "}
                    <Button size="sm" variant="destructive">
                      {say("پس گرفتن", "واپس لیں", "Take back")}
                    </Button>
                  </TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        </div>
      </Panel>
      <Panel title="CollapsibleSection" className="col-span-2">
        <CollapsibleSection
          id="sizes"
          heading={say("اندازه‌ها", "ناپ", "Measurements")}
          count={12}
          summary={say("قد 112 · کمر 78", "لمبائی 42 · کمر 32", "Length 112 · waist 78")}
          open={isOpen}
          onToggle={() => setOpen(!isOpen)}
          showLabel={say("نشان بده", "دکھائیں", "Show")}
          hideLabel={say("ببند", "چھپائیں", "Hide")}
          actions={
            <Button size="sm" variant="outline">
              {say("کپی", "نقل", "Copy")}
            </Button>
          }
        >
          {say("باز است.", "کھلا ہے۔", "It is open.")}
        </CollapsibleSection>
        <CollapsibleSection
          id="notes"
          heading={say("یادداشت", "نوٹ", "Notes")}
          open={false}
          onToggle={() => undefined}
          showLabel={say("نشان بده", "دکھائیں", "Show")}
          hideLabel={say("ببند", "چھپائیں", "Hide")}
        >
          {null}
        </CollapsibleSection>
      </Panel>
    </>
  );
}
