import { USER_ROLES, type UserRole } from "#shared/constants/roles.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import type { Candidate } from "#ui/features/staff-switch/candidates.ts";
import { paidRoleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

export function CandidateSection({
  heading,
  people,
  signedInId,
  focusId,
  onPick,
}: {
  readonly heading: string;
  readonly people: readonly Candidate[];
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
                  {isSignedIn && <span className="text-xs font-text">{t.switchSignedInNow}</span>}
                </span>
                <Badge variant="secondary">{roleText(person.role, t)}</Badge>
              </Button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

function roleText(role: UserRole, t: Strings): string {
  if (role === "brand_admin") return t.switchRoleOwner;
  return role === "platform_admin" ? USER_ROLES[role].name : paidRoleLabel(role, t);
}
