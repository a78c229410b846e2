import Layers from "lucide-react/icons/layers";
import Plus from "lucide-react/icons/plus";
import { lazy, Suspense, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { Button } from "#ui/components/Button.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Screen, ScreenBody, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import { useTappeFields, useTappeSets, useTappeTiles, useTappeUserId } from "#ui/features/tappe/tappe-reads.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { Count } from "#ui/screens/tappe/Count.tsx";
import { BackToOrderLink, useReturnState } from "#ui/screens/tappe/HeaderLinks.tsx";
import { NewDesignDialog } from "#ui/screens/tappe/list/NewDesignDialog.tsx";
import { useStrings } from "#ui/strings/language.tsx";

// Lazy, because every screen is fetched at start-up and the cards load the pattern engine.
const DesignCards = lazy(async () => ({
  default: (await import("#ui/screens/tappe/list/DesignCards.tsx")).DesignCards,
}));

export function TappeListScreen() {
  const t = useStrings();
  const sets = useTappeSets();
  const tiles = useTappeTiles();
  const questions = useTappeFields();
  const userId = useTappeUserId();
  const returnState = useReturnState();
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const asksForNew = new URLSearchParams(search).get("new") === "1";
  const [isCreating, setCreating] = useState(asksForNew);

  function closeDialog() {
    setCreating(false);
    if (asksForNew) void navigate(pathname, { replace: true, state: returnState });
  }

  const newButton = (
    <Button size="sm" disabled={!userId} onClick={() => setCreating(true)}>
      <Plus />
      {t.tdNewDesign}
    </Button>
  );
  return (
    <Screen>
      <ScreenHeader title={t.tdListTitle}>
        <BackToOrderLink />
        <ButtonLink variant="outline" size="sm" to={ROUTES.tappeLibrary.path} state={returnState}>
          {tiles ? (
            <Count label={t.tdLibraryLink} value={tiles.filter(({ active }) => active).length} />
          ) : (
            t.tdLibraryLink
          )}
        </ButtonLink>
        {newButton}
      </ScreenHeader>
      <ScreenBody className="grid grid-cols-1 content-start gap-group">
        <p className="text-muted-foreground">{t.tdListIntro}</p>
        {!sets || !tiles ? (
          <ScreenLoading />
        ) : sets.length === 0 ? (
          <EmptyNotice icon={Layers} title={t.tdEmptyTitle} hint={t.tdEmptyBody} action={newButton} />
        ) : (
          <Suspense fallback={<ScreenLoading />}>
            <DesignCards {...{ sets, tiles, questions }} />
          </Suspense>
        )}
      </ScreenBody>
      {isCreating && userId && (
        <NewDesignDialog userId={userId} isFirst={sets?.some(({ active }) => active) === false} onClose={closeDialog} />
      )}
    </Screen>
  );
}
