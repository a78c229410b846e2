import { cn } from "#ui/components/cn.ts";

/** The logo: a star with a threaded needle, in the current text colour. */
export const ProductMark = ({ className }: { readonly className?: string }) => (
  <svg viewBox="0 0 32 32" aria-hidden className={cn("size-8 shrink-0", className)}>
    <mask id="needle">
      <rect width="32" height="32" fill="white" />
      <g fill="none" stroke="black" strokeLinecap="round">
        <path d="M9.5 22.5 21 11" strokeWidth="2" />
        <path d="M21 11c3.5-2.5 4.5 1 2 3.5S17 17.5 17 20s3.5 2.5 6 1.5" strokeWidth="1.4" />
      </g>
    </mask>
    <polygon
      mask="url(#needle)"
      fill="currentColor"
      points="16,0 20.7,4.7 27.3,4.7 27.3,11.3 32,16 27.3,20.7 27.3,27.3 20.7,27.3 16,32 11.3,27.3 4.7,27.3 4.7,20.7 0,16 4.7,11.3 4.7,4.7 11.3,4.7"
    />
  </svg>
);
