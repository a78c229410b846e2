import { Tooltip } from "@base-ui/react/tooltip";

/**
 * Mounted once at the root, to set every tooltip's delays. It has its own file so that start-up loads no popup code.
 */
export const TooltipProvider = Tooltip.Provider;
