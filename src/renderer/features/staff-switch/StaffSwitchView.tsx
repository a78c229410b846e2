import OctagonX from "lucide-react/icons/octagon-x";
import { type FormEvent, useRef } from "react";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogMessage,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { PasswordField } from "#ui/components/PasswordField.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import type { Candidate } from "#ui/features/staff-switch/candidates.ts";
import { CandidateSection } from "#ui/features/staff-switch/CandidateSection.tsx";
import type { StaffSwitchModel } from "#ui/features/staff-switch/useStaffSwitch.ts";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function StaffSwitchView(props: StaffSwitchModel) {
  const t = useStrings();
  const { picked, close } = props;
  const popup = useRef<HTMLDivElement>(null);
  return (
    <Dialog open onOpenChange={close}>
      <DialogContent
        ref={popup}
        className="mt-[12dvh] mb-auto max-h-[calc(88dvh-1rem)] sm:max-w-112"
        // The first control would be Cancel until the names are read.
        initialFocus={props.candidates ? true : popup}
      >
        <DialogHeader>
          <DialogTitle>{picked ? <bdi>{picked.name}</bdi> : t.switchOpen}</DialogTitle>
          <DialogDescription>{t.switchQuestion}</DialogDescription>
        </DialogHeader>
        {picked ? <PasswordStep {...props} picked={picked} /> : <ChoosingStep {...props} />}
      </DialogContent>
    </Dialog>
  );
}

function ChoosingStep({ candidates, readFailure, signedInId, others, isOffline, pick, close }: StaffSwitchModel) {
  const t = useStrings();
  const choice = { signedInId, focusId: others[0]?.id, onPick: pick };
  return (
    <>
      <DialogScrollBody className="grid gap-group">
        <ErrorRegion error={readFailure} />
        {candidates && (
          <>
            {others.length === 0 && <p>{t.switchEmpty}</p>}
            <CandidateSection
              heading={fill(t.switchAtBranch, { branch: candidates.storeName })}
              people={candidates.branch}
              clock={candidates}
              {...choice}
            />
            <CandidateSection
              heading={t.switchHeadOffice}
              people={candidates.headOffice}
              clock={candidates}
              {...choice}
            />
          </>
        )}
      </DialogScrollBody>
      {isOffline && <OfflineNote className="px-group pb-field" />}
      <DialogFooter>
        <Button variant="outline" onClick={close}>
          {t.cancel}
        </Button>
      </DialogFooter>
    </>
  );
}

function PasswordStep(props: StaffSwitchModel & { readonly picked: Candidate }) {
  const { isOffline, pick, password, setPassword, error, isBusy, submit } = props;
  const t = useStrings();
  const box = useFocusOnFailure(error);
  const onSubmit = (event: FormEvent) => {
    event.preventDefault();
    submit();
  };
  return (
    <form onSubmit={onSubmit} className="flex min-h-0 flex-col">
      <DialogScrollBody className="grid gap-field">
        <PasswordField
          ref={box}
          autoFocus
          label={t.switchPassword}
          value={password}
          onChange={setPassword}
          autoComplete="current-password"
          disabled={isBusy}
          isInvalid={error !== undefined}
        />
        {isOffline && <OfflineNote />}
      </DialogScrollBody>
      <DialogMessage className="pb-field">
        {error && (
          <Alert variant="destructive" role="presentation">
            <OctagonX />
            {error}
          </Alert>
        )}
      </DialogMessage>
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={() => pick(undefined)}>
          {t.switchChooseOther}
        </Button>
        <Button type="submit" disabled={isBusy || password === ""}>
          {isBusy && <Spinner aria-hidden role="presentation" />}
          {isBusy ? t.switchSaving : t.switchSubmit}
        </Button>
      </DialogFooter>
    </form>
  );
}

function OfflineNote({ className }: { readonly className?: string }) {
  const t = useStrings();
  return <p className={cn("text-xs text-muted-foreground", className)}>{t.switchOffline}</p>;
}
