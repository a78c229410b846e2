import { Toggle as KitToggle } from "@base-ui/react/toggle";
import { ToggleGroup as KitToggleGroup } from "@base-ui/react/toggle-group";
import { cva, type VariantProps } from "class-variance-authority";
import { createContext, type CSSProperties, useContext, useMemo } from "react";
import { cn, type PartProps } from "#ui/components/cn.ts";

export const toggleVariants = cva(
  [
    "relative inline-flex items-center justify-center gap-1.5 rounded-control text-sm whitespace-nowrap select-none",
    "transition-colors duration-(--motion-press) after:absolute after:inset-x-0 after:-inset-y-reach",
    "hover:bg-accent aria-pressed:font-title data-disabled:pointer-events-none data-disabled:opacity-48",
    "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      variant: {
        default: "bg-transparent aria-pressed:bg-muted",
        outline: [
          "border border-input bg-card",
          "aria-pressed:border-primary aria-pressed:bg-secondary aria-pressed:text-secondary-foreground",
        ],
      },
      size: {
        default: "h-control min-w-8 px-field",
        sm: "h-7 min-w-7 px-2.5 text-xs",
        lg: "h-9 min-w-9 px-3.5",
      },
    },
    defaultVariants: { variant: "default", size: "default" },
  },
);

type ToggleLook = VariantProps<typeof toggleVariants>;

interface ToggleGroupValue extends ToggleLook {
  /** The gap between items in quarter-rems; 0 joins them into one bar. */
  readonly spacing: number;
  readonly orientation: "horizontal" | "vertical";
}

const ToggleGroupContext = createContext<ToggleGroupValue>({
  size: "default",
  variant: "default",
  spacing: 2,
  orientation: "horizontal",
});

type ToggleGroupProps = Omit<PartProps<typeof KitToggleGroup<string>>, "style"> &
  ToggleLook &
  Partial<ToggleGroupValue>;

export function ToggleGroup({
  className,
  variant,
  size,
  spacing = 2,
  orientation = "horizontal",
  ...props
}: ToggleGroupProps) {
  const shared = useMemo(() => ({ variant, size, spacing, orientation }), [variant, size, spacing, orientation]);
  return (
    <ToggleGroupContext value={shared}>
      <KitToggleGroup
        data-slot="toggle-group"
        data-variant={variant}
        data-size={size}
        data-spacing={spacing}
        orientation={orientation}
        style={{ "--gap": `${spacing / 4}rem` } as CSSProperties}
        className={cn(
          "flex w-fit items-center gap-(--gap) data-[orientation=vertical]:flex-col data-[orientation=vertical]:items-stretch",
          className,
        )}
        {...props}
      />
    </ToggleGroupContext>
  );
}

const JOINED = {
  horizontal: [
    "rounded-none px-near first:rounded-s-control last:rounded-e-control",
    "data-[variant=outline]:not-first:border-s-0",
  ],
  vertical: [
    "rounded-none px-near first:rounded-t-control last:rounded-b-control",
    "data-[variant=outline]:not-first:border-t-0",
  ],
};

export function ToggleGroupItem({
  className,
  variant = "default",
  size = "default",
  ...props
}: PartProps<typeof KitToggle<string>> & ToggleLook) {
  const group = useContext(ToggleGroupContext);
  const look = { variant: group.variant ?? variant, size: group.size ?? size };
  return (
    <KitToggle
      data-slot="toggle-group-item"
      data-variant={look.variant}
      data-size={look.size}
      data-spacing={group.spacing}
      className={cn(
        toggleVariants(look),
        // Above its neighbours, which would cover its ring.
        "focus-visible:z-10",
        group.orientation === "vertical" && "w-full",
        group.spacing === 0 && JOINED[group.orientation],
        className,
      )}
      {...props}
    />
  );
}
