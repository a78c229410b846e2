import { cn } from "#ui/components/cn.ts";

interface TypedTextProps {
  readonly text: string;
  readonly className?: string;
}

/**
 * What somebody typed, in the same lines. Each line takes its direction from its first letter, but all are aligned to the
 * page's start.
 */
export const TypedText = ({ text, className }: TypedTextProps) => (
  <p className={cn("figure-box wrap-anywhere whitespace-pre-wrap [unicode-bidi:plaintext]", className)}>{text}</p>
);
