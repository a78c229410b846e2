/*
 * Opens a dialog with the garment form of one business line and turns the answers into
 * measurements for a new or an existing customer profile. The outer component owns the dialog and
 * the typed entries, and mounts the inner one only when the attribute chain and the brand are
 * there, because the inner one takes its starting entries on its first render. On each render the
 * entries pass through composeGarment, whose applied attributes feed both the form and the values
 * given to the save dialog. A finished save calls the same onClose that dismisses the editor.
 */
import { type Dispatch, type SetStateAction, useMemo, useState } from "react";
import { applyProfile } from "#shared/business/customers/apply-profile.ts";
import { currentProfileValues, liveMeasurements } from "#shared/business/customers/profile-measurements.ts";
import { losesVariableAmounts, toProfileValues } from "#shared/business/customers/profile-values.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { type AttributeChain, chainIsEmpty } from "#shared/business/pricing/attribute-chain.ts";
import { composeGarment } from "#shared/business/pricing/compose-garment.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { withEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogCancel,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { firstFieldIdOf, focusField } from "#ui/features/garment-form/field-anchors.ts";
import { GarmentForm } from "#ui/features/garment-form/GarmentForm.tsx";
import { visibleIssues } from "#ui/features/garment-form/issues.ts";
import { SaveProfileDialog } from "#ui/features/profiles/SaveProfileDialog.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ProfileEditorProps {
  /** `undefined` for a new profile. */
  readonly profile: CustomerProfile | undefined;
  readonly customerId: string;
  readonly businessLine: BusinessLine;
  /** The customer's profiles of this line. */
  readonly existing: readonly CustomerProfile[];
  /**
   * Called on dismissal and again as the save dialog's onSaved, so the parent has to unmount the
   * editor here: the dialog is rendered as open for as long as it is mounted.
   */
  readonly onClose: () => void;
}

/** The line's garment form, for measurements that are taken without an order. */
export function ProfileEditor(props: ProfileEditorProps) {
  const t = useStrings();
  const orderForm = useAttributeChain(props.businessLine);
  // Stays undefined while the chain loads, which keeps the loading text up. The memo keeps one
  // chain object between renders, since the seed below is recomputed whenever the chain's identity
  // changes.
  const chain = useMemo(() => orderForm && withNothingRequired(orderForm), [orderForm]);
  const brand = useBrand();
  // Held out here, not in the form, because the dialog needs it for hasTyped. Any edit puts an
  // array here and nothing sets it back to undefined, so an answer typed and then removed still
  // counts as typed.
  const [typed, setTyped] = useState<readonly GarmentEntry[]>();
  return (
    // A click beside the dialog must not throw a whole set of measurements away.
    <Dialog open disablePointerDismissal hasTyped={typed !== undefined} onOpenChange={props.onClose}>
      <DialogContent className="h-176 sm:max-w-4xl">
        <DialogHeader className="pb-field">
          <DialogTitle>{props.profile ? t.profileEditorEditTitle : t.profileEditorNewTitle}</DialogTitle>
          <DialogDescription>{t.profileEditorDescription}</DialogDescription>
        </DialogHeader>
        {chain && brand ? (
          <ProfileEditorForm {...props} {...{ chain, typed }} currencyCode={brand.currencyCode} onType={setTyped} />
        ) : (
          <DialogScrollBody>
            <p className="late text-muted-foreground">{t.loading}</p>
          </DialogScrollBody>
        )}
      </DialogContent>
    </Dialog>
  );
}

/** A profile may lack any answer, also one that every order must have. */
const withNothingRequired = (chain: AttributeChain): AttributeChain => ({
  ...chain,
  fields: chain.fields.map(
    ({ minSelections: _choices, textRequired: _text, numberRequired: _number, ...field }) => field,
  ),
});

interface ProfileEditorFormProps extends ProfileEditorProps {
  /**
   * Already stripped of its required markers by withNothingRequired, so composeGarment sees no
   * minimum and no mandatory answer in it.
   */
  readonly chain: AttributeChain;
  readonly currencyCode: CurrencyCode;
  /** `undefined` until the first edit. */
  readonly typed: readonly GarmentEntry[] | undefined;
  /**
   * Takes an updater function as well as a value, so that two edits in one render build on each
   * other instead of on the same old list.
   */
  readonly onType: Dispatch<SetStateAction<readonly GarmentEntry[] | undefined>>;
}

/**
 * Works on two layers of entries: the ones seeded from the profile and the ones typed since. It
 * must not mount before the chain is loaded, as the seeded layer and the first field to focus are
 * both taken once from the chain of the first render.
 */
function ProfileEditorForm(props: ProfileEditorFormProps) {
  const { profile, customerId, businessLine, existing, chain, currencyCode, typed, onType, onClose } = props;
  const t = useStrings();
  const storeId = useSession().session?.activeStoreId ?? "";
  // Fits the profile's current values to the chain, giving a draft and the notices shown above the
  // form. A new profile goes in with an empty list of measurements, so it takes the same path as
  // an existing one.
  const seed = useMemo(
    () => applyProfile({ values: currentProfileValues(profile?.measurements ?? []), chain, tier: "normal", storeId }),
    [profile, chain, storeId],
  );
  // The initializer runs on the first render only. If the profile or the chain changes while the
  // editor is open, the seed and its notices are recomputed but these entries stay, so the ground
  // under a person's edits does not shift.
  const [saved] = useState(() => appliedAttributesToEntries(seed.draft));
  // One layer replaces the other, they are not merged. The first edit starts from the saved list:
  // with entries A and B saved and C entered, withEntry gets A and B along with C, and its result
  // is used from then on.
  const entries = typed ?? saved;
  const [showsNotices, setShowsNotices] = useState(true);
  const [isSaveOpen, setSaveOpen] = useState(false);
  // Cleared as soon as the field has taken the focus, or later renders would ask for it again.
  // While the seed has notices the field is not passed on at all, so the focus is not pulled past
  // them.
  const [firstFieldId, setFirstFieldId] = useState(() => firstFieldIdOf(chain));
  // Uses the same tier and store as the seed, so that seeded and typed answers are composed under
  // equal conditions.
  const { appliedAttributes, issues } = composeGarment({ entries, chain, tier: "normal", storeId, currencyCode });

  // The one issue that holds back saving. The button stays enabled, but a click moves the focus to
  // the field with the unreadable number instead of opening the save dialog.
  const unread = issues.find(({ code }) => code === "number_unreadable");

  return (
    <>
      {chainIsEmpty(chain) ? (
        <DialogScrollBody>
          <Alert role="status">{t.profileNoFields}</Alert>
        </DialogScrollBody>
      ) : (
        <GarmentForm
          mode="values"
          garment={{ orderDetailId: profile?.id ?? "new-profile", entries, quantity: 1, pricingTier: "normal" }}
          number={1}
          {...{ chain, storeId, currencyCode }}
          applied={appliedAttributes}
          supportsRush={false}
          issues={visibleIssues(issues, false)}
          blockingIssues={[]}
          disabled={false}
          onEntry={(entry) => onType((latest = saved) => withEntry(latest, entry))}
          onGarment={ignore}
          profileNotices={showsNotices ? seed.notices : []}
          onDismissProfileNotices={() => setShowsNotices(false)}
          pendingFocusFieldId={seed.notices.length === 0 ? firstFieldId : undefined}
          onFieldFocused={() => setFirstFieldId(undefined)}
        />
      )}
      <DialogFooter>
        <DialogCancel />
        <Button
          disabled={entries.length === 0}
          onClick={() => (unread ? focusField(unread.fieldId) : setSaveOpen(true))}
        >
          {t.profileSaveTitle}
        </Button>
      </DialogFooter>
      {isSaveOpen && (
        <SaveProfileDialog
          {...{ customerId, businessLine, existing }}
          values={toProfileValues(appliedAttributes)}
          // With its latest name and note, which another till may have changed during the measuring.
          editing={typed ? "values" : "name"}
          source={existing.find(({ id }) => id === profile?.id) ?? profile}
          measuredFrom={liveMeasurements(profile?.measurements).at(-1)?.id}
          losesVariableAmounts={losesVariableAmounts(appliedAttributes)}
          onSaved={onClose}
          onClose={() => setSaveOpen(false)}
        />
      )}
    </>
  );
}

/** A profile has no quantity, tier or garment note, and in this mode the form offers none. */
const ignore = () => {};
