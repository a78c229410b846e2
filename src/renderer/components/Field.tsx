import { clsx } from "clsx";
import { type ComponentProps, createContext, type MouseEvent, type ReactNode, useContext, useId } from "react";
import { cn } from "#ui/components/cn.ts";
import { Label } from "#ui/components/Label.tsx";

interface FieldProps {
  readonly label?: ReactNode;
  /** The form cannot be sent without it. Marked everywhere but on the entrance screens, where nothing is optional. */
  readonly required?: boolean | undefined;
  readonly hint?: string | undefined;
  readonly error?: string | undefined;
  /** Keeps an empty line where the label would be, so that the control lines up with labelled neighbours. */
  readonly reserveLabel?: boolean | undefined;
  /** Keeps an empty line for the error, so that an error does not push the fields below it down. */
  readonly reserveError?: boolean | undefined;
  readonly children: ReactNode;
}

const ControlNotes = createContext<{ readonly errorId?: string | undefined; readonly required?: boolean }>({});

/** What a screen reader says of a control that stands in a `Field`: its error, and that it is required. */
export function useControlNotes(describedBy: string | undefined) {
  const { errorId, required } = useContext(ControlNotes);
  return { "aria-describedby": clsx(describedBy, errorId) || undefined, "aria-required": required || undefined };
}

/** Label, hint and error around one control. */
export function Field({ label, required = false, hint, error, reserveLabel, reserveError, children }: FieldProps) {
  const errorId = useId();
  const content = (
    <FieldContent>
      {hint && <FieldDescription>{hint}</FieldDescription>}
      <ControlNotes value={{ errorId: error && errorId, required }}>{children}</ControlNotes>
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
      {error ? <FieldError id={errorId}>{error}</FieldError> : reserveError && <ReservedLine />}
    </FieldFrame>
  );
}

/** Label, hint and error around several controls. */
export function FieldGroup({ label, required = false, hint, error, reserveLabel, reserveError, children }: FieldProps) {
  const errorId = useId();
  return (
    <FieldSet invalid={Boolean(error)} aria-describedby={error && errorId}>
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
      {error ? <FieldError id={errorId}>{error}</FieldError> : reserveError && <ReservedLine />}
    </FieldSet>
  );
}

export function FieldError({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      role="alert"
      data-slot="field-error"
      className={cn("text-start text-xs leading-5 font-label text-destructive first-letter:uppercase", className)}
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

/** A fieldset's `gap` does not apply to its legend, so it has a margin. */
const FieldLegend = (props: ComponentProps<"legend">) => (
  <legend data-slot="field-legend" className={cn(LABEL_TEXT, "mb-tight")} {...props} />
);

/** Wraps the control, so that clicking the label focuses it. */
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

/** For a label that is not a `Field`'s. */
export const RequiredMark = () => (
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
 * Clicking a label clicks its first control. That suits inputs and checkboxes, but on a button it would open a list or
 * pick the first option, so a button is only focused.
 */
function goToControl(event: MouseEvent<HTMLLabelElement>) {
  const label = event.currentTarget;
  const target = event.target as Element;
  const { control } = label;
  // Clicks in a popup bubble here too, through the React tree.
  if (!(control instanceof HTMLButtonElement) || !label.contains(target)) return;
  if (target.closest("button, input, select, textarea, a, [tabindex], label") !== label) return;
  event.preventDefault();
  control.focus();
}
