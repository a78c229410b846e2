import LoaderCircle from "lucide-react/icons/loader-circle";
import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

export function Spinner({ className, ...props }: ComponentProps<"svg">) {
  return (
    <LoaderCircle
      role="status"
      aria-hidden={false}
      aria-label="Loading"
      className={cn("size-4 animate-spin", className)}
      {...props}
    />
  );
}
