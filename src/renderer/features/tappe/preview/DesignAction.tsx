import type { ReactNode } from "react";
import { useLocation } from "react-router";
import { Button } from "#ui/components/Button.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";

export const NEW_DESIGN_PATH = `${ROUTES.tappeList.path}?new=1`;

interface DesignActionProps {
  /** Performs the action inside the order, where that is possible. */
  readonly onClick: (() => void) | undefined;
  /** Otherwise links to this design screen, which offers a way back. */
  readonly fallbackPath: string;
  readonly children: ReactNode;
}

export function DesignAction({ onClick, fallbackPath, children }: DesignActionProps) {
  const { pathname, search } = useLocation();
  return onClick ? (
    <Button variant="outline" size="sm" onClick={onClick}>
      {children}
    </Button>
  ) : (
    <ButtonLink variant="outline" size="sm" to={fallbackPath} state={{ returnTo: pathname + search }}>
      {children}
    </ButtonLink>
  );
}
