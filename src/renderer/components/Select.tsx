/*
 * Styles the parts of Base UI's select. `Select` holds the value and the open state and shares
 * them with the parts inside it: the trigger shows the choice through `SelectValue`, and
 * `SelectContent` puts the items into a floating list outside the page's flow. The scroll buttons
 * belong to that list and are not exported.
 */
import { Select as KitSelect } from "@base-ui/react/select";
import Check from "lucide-react/icons/check";
import ChevronDown from "lucide-react/icons/chevron-down";
import ChevronUp from "lucide-react/icons/chevron-up";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { useControlNotes } from "#ui/components/Field.tsx";
import {
  FLOATING_ITEM,
  FLOATING_LIST_SIZE,
  FLOATING_SURFACE,
  type Placement,
  regainFocus,
} from "#ui/components/floating.ts";
import { BOX } from "#ui/components/Input.tsx";
import { typesText } from "#ui/components/scans.ts";

/**
 * Needs no styles, as the root draws no box of its own.
 */
export const Select = KitSelect.Root;

export function SelectTrigger({
  className,
  children,
  size = "default",
  ...props
}: PartProps<typeof KitSelect.Trigger> & { readonly size?: "default" | "sm" }) {
  // The hook is given the caller's `aria-describedby`, and its result is spread after `props`, so
  // what it returns wins over the caller's value.
  const notes = useControlNotes(props["aria-describedby"]);
  return (
    <KitSelect.Trigger
      ref={regainFocus}
      data-slot="select-trigger"
      data-size={size}
      // A closed select would choose the option that begins with the typed character, and change while a code is scanned.
      onKeyDown={(event) => {
        // Stops only Base UI's own handling of the key; the event still bubbles. While the list is
        // open, typing goes on to find an option.
        if (typesText(event) && event.currentTarget.ariaExpanded !== "true") event.preventBaseUIHandler();
      }}
      className={cn(
        BOX,
        "relative flex w-fit items-center justify-between gap-near px-2.5 text-start text-sm select-none",
        "after:absolute after:inset-x-0 after:-inset-y-reach",
        "data-[size=default]:h-control data-[size=sm]:h-7 data-placeholder:text-muted-foreground",
        "focus-visible:box-focus data-popup-open:box-focus aria-invalid:box-invalid",
        "data-disabled:cursor-not-allowed data-disabled:bg-muted data-disabled:opacity-62",
        className,
      )}
      {...props}
      {...notes}
    >
      {children}
      <ChevronDown className="pointer-events-none size-4 shrink-0 text-muted-foreground" />
    </KitSelect.Trigger>
  );
}

/**
 * Takes the room that the arrow leaves, and cuts a long choice off instead of wrapping it.
 */
export function SelectValue({ className, ...props }: PartProps<typeof KitSelect.Value>) {
  return (
    <KitSelect.Value data-slot="select-value" className={cn("flex-1 truncate text-start", className)} {...props} />
  );
}

/**
 * Base UI would by default lay the chosen item over the trigger. Here the list stands beside the
 * trigger unless `alignItemWithTrigger` is set, which also turns the transition off through
 * `data-align-trigger`.
 */
export function SelectContent({
  className,
  children,
  side = "bottom",
  sideOffset = 4,
  align = "center",
  alignOffset = 0,
  alignItemWithTrigger = false,
  ...props
}: PartProps<typeof KitSelect.Popup> & Placement & { readonly alignItemWithTrigger?: boolean }) {
  return (
    <KitSelect.Portal>
      <KitSelect.Positioner className="z-50" {...{ side, sideOffset, align, alignOffset, alignItemWithTrigger }}>
        <KitSelect.Popup
          data-slot="select-content"
          data-align-trigger={alignItemWithTrigger}
          className={cn(
            FLOATING_SURFACE,
            FLOATING_LIST_SIZE,
            "relative p-1.5 data-[align-trigger=true]:transition-none",
            className,
          )}
          {...props}
        >
          <SelectScrollUpButton />
          <KitSelect.List>{children}</KitSelect.List>
          <SelectScrollDownButton />
        </KitSelect.Popup>
      </KitSelect.Positioner>
    </KitSelect.Portal>
  );
}

/**
 * The check mark is positioned absolutely in the padding at the start, so the texts line up
 * whether or not an item is chosen. A long text wraps, even within a word, instead of widening the
 * list.
 */
export function SelectItem({ className, children, ...props }: PartProps<typeof KitSelect.Item>) {
  return (
    <KitSelect.Item
      data-slot="select-item"
      className={cn(FLOATING_ITEM, "ps-8 data-selected:font-title", className)}
      {...props}
    >
      <KitSelect.ItemIndicator className="absolute start-2.5 text-primary">
        <Check />
      </KitSelect.ItemIndicator>
      <KitSelect.ItemText className="min-w-0 wrap-anywhere whitespace-normal">{children}</KitSelect.ItemText>
    </KitSelect.Item>
  );
}

/**
 * Sticky and opaque, so that the items pass beneath the button while they scroll.
 */
const SCROLL_BUTTON = "sticky z-10 flex w-full items-center justify-center bg-popover py-tight [&_svg]:size-4";

/**
 * Base UI shows it only while there is something further up to scroll to.
 */
function SelectScrollUpButton({ className, ...props }: PartProps<typeof KitSelect.ScrollUpArrow>) {
  return (
    <KitSelect.ScrollUpArrow
      data-slot="select-scroll-up-button"
      className={cn(SCROLL_BUTTON, "top-0", className)}
      {...props}
    >
      <ChevronUp />
    </KitSelect.ScrollUpArrow>
  );
}

/**
 * The counterpart at the lower end, placed after the list so that it sticks to the bottom.
 */
function SelectScrollDownButton({ className, ...props }: PartProps<typeof KitSelect.ScrollDownArrow>) {
  return (
    <KitSelect.ScrollDownArrow
      data-slot="select-scroll-down-button"
      className={cn(SCROLL_BUTTON, "bottom-0", className)}
      {...props}
    >
      <ChevronDown />
    </KitSelect.ScrollDownArrow>
  );
}
