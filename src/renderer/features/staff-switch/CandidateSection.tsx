import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { type BranchClock, inSinceText } from "#ui/features/attendance/punch-texts.ts";
import type { Candidate } from "#ui/features/staff-switch/candidates.ts";
import { roleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

export function CandidateSection({
  heading,
  people,
  clock,
  signedInId,
  focusId,
  onPick,
}: {
  readonly heading: string;
  readonly people: readonly Candidate[];
  readonly clock: BranchClock;
  readonly signedInId: string | undefined;
  /** The candidate who gets the initial focus. */
  readonly focusId: string | undefined;
  readonly onPick: (person: Candidate) => void;
}) {
  const t = useStrings();
  if (people.length === 0) return null;
  return (
    <section className="grid gap-near">
      <h3 className="text-xs font-label text-muted-foreground">{heading}</h3>
      <ul className="grid gap-near">
        {people.map((person) => {
          const isSignedIn = person.id === signedInId;
          const status = isSignedIn ? t.switchSignedInNow : clockText(person, clock, t);
          return (
            <li key={person.id}>
              <Button
                variant="outline"
                className="h-auto min-h-row w-full justify-between px-field py-near text-start"
                disabled={isSignedIn}
                autoFocus={person.id === focusId}
                onClick={() => onPick(person)}
              >
                <span className="grid min-w-0">
                  <bdi className="figure-box truncate">{person.name}</bdi>
                  {status && <span className="text-xs font-text">{status}</span>}
                </span>
                <Badge variant="secondary">{roleLabel(person.role, t)}</Badge>
              </Button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

function clockText({ clock: state }: Candidate, clock: BranchClock, t: Strings): string | undefined {
  if (!state) return undefined;
  return state.clockedIn ? inSinceText(state.since, clock, t) : t.switchNotClockedIn;
}
