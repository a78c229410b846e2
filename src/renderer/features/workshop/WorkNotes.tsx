import type { WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

const HEADINGS = {
  fault: "workNoteFault",
  trial_changes: "workNoteChanges",
  trial_done_here: "workNoteDoneHere",
} as const;

interface WorkNotesProps {
  readonly notes: readonly WorkNote[] | undefined;
  readonly brand: Brand;
}

export function WorkNotes({ notes = [], brand }: WorkNotesProps) {
  const t = useStrings();
  const zone = useStoreZone();
  return notes.map(({ kind, at, text }) => (
    <div key={kind} className="max-w-120 whitespace-normal">
      <p className="font-label">{fillNodes(t[HEADINGS[kind]], { date: <Latin>{dayIn(brand, zone, at)}</Latin> })}</p>
      <TypedText text={text} />
    </div>
  ));
}
