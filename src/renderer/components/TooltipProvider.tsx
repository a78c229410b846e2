import { Tooltip } from "@base-ui/react/tooltip";

/** Installed once at the root: every tooltip uses its delays. In a file of its own, so that the start loads no popups. */
export const TooltipProvider = Tooltip.Provider;
