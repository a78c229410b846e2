import LoaderCircle from "lucide-react/icons/loader-circle";
import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function Spinner({ className, ...props }: ComponentProps<"svg">) {
  return (
    <LoaderCircle
      role="status"
      aria-hidden={false}
      aria-label={useStrings().loading}
      className={cn("size-4 animate-spin", className)}
      {...props}
    />
  );
}
