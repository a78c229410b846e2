/*
 * Finds the design with the given id among the live reads and opens the editor on it. Until the
 * designs, strips, questions and user are all there it shows a loading screen, and the links in
 * the header stay in reach throughout.
 */
import { lazy, type ReactNode, Suspense } from "react";
import { offersSetDefault } from "#shared/business/tappe/sets.ts";
import { Screen, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import {
  NO_FIELDS,
  useTappeFields,
  useTappeSets,
  useTappeTiles,
  useTappeUserId,
} from "#ui/features/tappe/tappe-reads.ts";
import { HeaderLinks } from "#ui/screens/tappe/HeaderLinks.tsx";
import { useStrings } from "#ui/strings/language.tsx";

// Lazy, because every screen is fetched at start-up and the editor loads the builder.
const SetEditor = lazy(async () => ({ default: (await import("#ui/screens/tappe/editor/SetEditor.tsx")).SetEditor }));

export function TappeEditorScreen({ setId }: { readonly setId: string }) {
  const t = useStrings();
  const sets = useTappeSets();
  const tiles = useTappeTiles();
  const questions = useTappeFields();
  const userId = useTappeUserId();
  const frame = (title: ReactNode, body: ReactNode) => (
    <Screen>
      <ScreenHeader title={title}>
        <HeaderLinks />
      </ScreenHeader>
      {body}
    </Screen>
  );

  // Questions that failed to load do not hold the editor back. It opens without fields and is told
  // of the failure.
  if (!sets || !tiles || questions.status === "loading" || !userId) return frame(t.tdEditorTitle, <ScreenLoading />);
  const set = sets.find(({ id }) => id === setId);
  // Not final: the reads are live, so the editor opens as soon as the design is stored.
  if (!set) {
    return frame(
      t.tdEditorTitle,
      <p role="status" className="p-screen text-muted-foreground">
        {t.tdNotHereYet}
      </p>,
    );
  }
  // Keyed by the design's id, so another id starts a new editor and never inherits the state of
  // the last.
  return frame(
    <bdi>{set.name}</bdi>,
    <Suspense fallback={<ScreenLoading />}>
      <SetEditor
        key={set.id}
        {...{ set, tiles, userId }}
        fields={questions.status === "ready" ? questions.fields : NO_FIELDS}
        fieldsFailed={questions.status === "failed"}
        offersDefault={offersSetDefault(set, sets)}
      />
    </Suspense>,
  );
}
