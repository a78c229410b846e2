/*
 * Tells the user that the customer was not found and offers a link back to the customer list. The
 * link goes with `replace`, so the address that led nowhere does not stay in the history for Back
 * to return to.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Alert } from "#ui/components/Alert.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function CustomerNotFound() {
  const t = useStrings();
  return (
    <Screen>
      <ScreenHeader title={t.customersTitle} />
      <ScreenBody className="grid content-start justify-items-start gap-group">
        <Alert variant="warning" role="status">
          <TriangleAlert />
          {t.customerNotFound}
        </Alert>
        <ButtonLink to={ROUTES.customers.path} replace>
          {t.backToCustomers}
        </ButtonLink>
      </ScreenBody>
    </Screen>
  );
}
