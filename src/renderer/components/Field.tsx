import type { ComponentProps, MouseEvent, ReactNode } from "react";
import { cn } from "#ui/components/cn.ts";
import { Label } from "#ui/components/Label.tsx";

interface FieldProps {
  readonly label?: ReactNode;
  readonly required?: boolean | undefined;
  readonly hint?: string | undefined;
  readonly error?: string | undefined;
  /** Without a label, holds an empty line of its height, so that the control stands level with its labelled neighbours. */
  readonly reserveLabel?: boolean | undefined;
  /** Keeps an empty line for the error, so that an error does not push the fields below it down. */
  readonly reserveError?: boolean | undefined;
  readonly children: ReactNode;
}

/** The frame of one control. */
export function Field({ label, required = false, hint, error, reserveLabel, reserveError, children }: FieldProps) {
  const content = (
    <FieldContent>
      {hint && <FieldDescription>{hint}</FieldDescription>}
      {children}
    </FieldContent>
  );
  return (
    <FieldFrame invalid={Boolean(error)}>
      {hasLabel(label) ? (
        <FieldLabel>
          <span>
            {label}
            {required && <RequiredMark />}
          </span>
          {content}
        </FieldLabel>
      ) : reserveLabel ? (
        <div className="flex flex-col gap-tight">
          <ReservedLine />
          {content}
        </div>
      ) : (
        content
      )}
      {error ? <FieldError>{error}</FieldError> : reserveError && <ReservedLine />}
    </FieldFrame>
  );
}

/** The frame of several controls under one heading. */
export function FieldGroup({ label, required = false, hint, error, reserveLabel, reserveError, children }: FieldProps) {
  return (
    <FieldSet invalid={Boolean(error)}>
      {hasLabel(label) ? (
        <FieldLegend>
          {label}
          {required && <RequiredMark />}
        </FieldLegend>
      ) : (
        reserveLabel && <ReservedLine />
      )}
      {hint && <FieldDescription>{hint}</FieldDescription>}
      {children}
      {error ? <FieldError>{error}</FieldError> : reserveError && <ReservedLine />}
    </FieldSet>
  );
}

export function FieldError({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      role="alert"
      data-slot="field-error"
      className={cn("text-start text-xs leading-5 font-label text-destructive", className)}
      {...props}
    />
  );
}

const hasLabel = (label: ReactNode): boolean =>
  label !== undefined && label !== null && label !== "" && label !== false;

function FieldFrame({ invalid, ...props }: ComponentProps<"div"> & { readonly invalid: boolean }) {
  return (
    <div
      role="group"
      data-slot="field"
      data-invalid={invalid}
      className="flex min-w-0 flex-col gap-tight *:w-full"
      {...props}
    />
  );
}

function FieldSet({ invalid, ...props }: ComponentProps<"fieldset"> & { readonly invalid: boolean }) {
  return (
    <fieldset
      data-slot="field-set"
      data-invalid={invalid}
      className="flex min-w-0 flex-col gap-1.5 has-[>[data-slot=checkbox]]:gap-tight has-[>[data-slot=radio-group]]:gap-tight"
      {...props}
    />
  );
}

const LABEL_TEXT = "text-xs leading-5 font-label text-muted-foreground [[data-invalid=true]>&]:text-destructive";

/** A fieldset leaves its legend out of the gaps of the column, so it brings its own. */
const FieldLegend = (props: ComponentProps<"legend">) => (
  <legend data-slot="field-legend" className={cn(LABEL_TEXT, "mb-tight")} {...props} />
);

/** Wraps the control, so that pressing the words goes to it. */
const FieldLabel = (props: ComponentProps<typeof Label>) => (
  <Label
    data-slot="field-label"
    className={cn(
      LABEL_TEXT,
      "w-full flex-col items-stretch gap-tight",
      "has-[>*>[data-slot=checkbox][data-checked]]:bg-selected has-[>*>[data-slot=radio-group-item][data-checked]]:bg-selected",
    )}
    onClick={goToControl}
    {...props}
  />
);

const FieldContent = (props: ComponentProps<"div">) => (
  <div
    data-slot="field-content"
    className="flex min-w-0 flex-col gap-tight text-sm font-text text-foreground"
    {...props}
  />
);

const FieldDescription = (props: ComponentProps<"p">) => (
  <p data-slot="field-description" className="text-start text-xs text-muted-foreground" {...props} />
);

const RequiredMark = () => (
  <span aria-hidden className="ms-0.75 text-destructive">
    *
  </span>
);

const ReservedLine = () => (
  <div aria-hidden className={LABEL_TEXT}>
    {"\u200B"}
  </div>
);

/**
 * A press on the words of a label presses the first control in it. That is right for a box and a tick; but where the
 * first control is a button, the press would open a list or choose the first of several, so it only gives it the focus.
 */
function goToControl(event: MouseEvent<HTMLLabelElement>) {
  const label = event.currentTarget;
  const target = event.target as Element;
  const { control } = label;
  // What is pressed in a popup bubbles here too, through the component tree.
  if (!(control instanceof HTMLButtonElement) || !label.contains(target)) return;
  if (target.closest("button, input, select, textarea, a, [tabindex], label") !== label) return;
  event.preventDefault();
  control.focus();
}
