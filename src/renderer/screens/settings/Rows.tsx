import OctagonX from "lucide-react/icons/octagon-x";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ComponentProps, ReactNode } from "react";
import { Alert } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";

export const Rows = ({ children }: { readonly children: ReactNode }) => (
  <dl className="grid grid-cols-[max-content_1fr] items-baseline gap-x-screen gap-y-near">{children}</dl>
);

interface RowProps {
  readonly label: string;
  /** An id, a version or a count, which reads left to right. */
  readonly value?: string;
  /** Words, in the direction of the language. */
  readonly children?: ReactNode;
}

export const Row = ({ label, value, children }: RowProps) => (
  <>
    <dt className="text-muted-foreground">{label}</dt>
    <dd className="flex min-w-0 flex-wrap items-baseline gap-x-field">
      {value !== undefined && <Latin className="font-mono wrap-anywhere select-text">{value}</Latin>}
      {children}
    </dd>
  </>
);

/** Cut to one line. The wrapper keeps it at the reading start. */
export const PathText = ({ path }: { readonly path: string }) => (
  <p className="flex">
    <Latin title={path} className="truncate font-mono text-xs select-text">
      {path}
    </Latin>
  </p>
);

export const FailureNotice = ({ children, ref }: Pick<ComponentProps<"div">, "children" | "ref">) => (
  <Alert ref={ref} variant="destructive">
    <OctagonX />
    <p>{children}</p>
  </Alert>
);

export const WarningNotice = ({ children }: { readonly children: ReactNode }) => (
  <Alert variant="warning" role="status">
    <TriangleAlert />
    <p>{children}</p>
  </Alert>
);
