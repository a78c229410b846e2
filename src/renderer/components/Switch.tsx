import { Switch as KitSwitch } from "@base-ui/react/switch";
import { WIDER_CLICK_TARGET } from "#ui/components/Checkbox.tsx";
import { cn, type PartProps } from "#ui/components/cn.ts";

export function Switch({
  className,
  size = "default",
  ...props
}: PartProps<typeof KitSwitch.Root> & { readonly size?: "default" | "sm" }) {
  return (
    <KitSwitch.Root
      data-slot="switch"
      data-size={size}
      className={cn(
        WIDER_CLICK_TARGET,
        "inline-flex shrink-0 items-center rounded-full bg-input px-px transition-colors duration-(--motion-float)",
        "data-[size=default]:h-[18.4px] data-[size=default]:w-8 data-[size=sm]:h-3.5 data-[size=sm]:w-6",
        "data-checked:bg-primary aria-invalid:ring-1 aria-invalid:ring-destructive",
        "data-disabled:cursor-not-allowed data-disabled:opacity-48",
        className,
      )}
      {...props}
    >
      <KitSwitch.Thumb
        data-slot="switch-thumb"
        className={cn(
          "rounded-full bg-card transition-[margin] duration-(--motion-float) ease-(--motion-ease)",
          // Moved by a logical margin, which mirrors by itself; a transform would not.
          size === "sm" ? "size-3 data-checked:ms-[calc(100%-0.75rem)]" : "size-4 data-checked:ms-[calc(100%-1rem)]",
        )}
      />
    </KitSwitch.Root>
  );
}
