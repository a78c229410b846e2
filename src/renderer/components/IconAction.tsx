/*
 * Draws an icon-only button whose single label serves twice: as hidden text that names the button
 * for screen readers, and as the tooltip. The tooltip trigger renders as the button itself, so
 * hover, focus and click all belong to one element. The icon is hidden from assistive technology
 * so that only the label is announced.
 */
import type { ComponentType } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/components/Tooltip.tsx";

interface IconActionProps {
  readonly icon: ComponentType<{ readonly "aria-hidden": boolean }>;
  /** The accessible name, and the tooltip. */
  readonly label: string;
  /**
   * Called without the click event, so a handler that has an optional parameter does not receive
   * the event in its place.
   */
  readonly onClick: () => void;
  readonly disabled?: boolean | undefined;
  /** The id of the text that says why it is disabled. */
  readonly describedBy?: string | undefined;
  readonly className?: string | undefined;
}

export const IconAction = ({
  icon: Icon,
  label,
  onClick,
  disabled = false,
  describedBy,
  className,
}: IconActionProps) => (
  <Tooltip>
    <TooltipTrigger
      render={
        <Button
          variant="ghost"
          size="icon"
          className={cn("size-target", className)}
          disabled={disabled}
          aria-describedby={describedBy}
          onClick={() => onClick()}
        />
      }
    >
      <Icon aria-hidden />
      <span className="sr-only">{label}</span>
    </TooltipTrigger>
    <TooltipContent>{label}</TooltipContent>
  </Tooltip>
);
