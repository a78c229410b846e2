import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Alert } from "#ui/components/Alert.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { PLACES } from "#ui/routes/places.ts";
import { Screen, ScreenBody, ScreenHeader } from "#ui/screens/shell/Screen.tsx";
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
        <ButtonLink to={PLACES.customers.path} replace>
          {t.backToCustomers}
        </ButtonLink>
      </ScreenBody>
    </Screen>
  );
}
