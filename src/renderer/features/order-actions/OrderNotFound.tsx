/*
 * Renders a full screen saying that the order was not found, once as the title and once in a
 * warning alert, with a link in the header that leads back to the orders.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Alert } from "#ui/components/Alert.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { BackLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function OrderNotFound() {
  const t = useStrings();
  return (
    <Screen>
      <ScreenHeader title={t.orderNotFound}>
        <BackLink to={ROUTES.orders.path}>{t.ordersTitle}</BackLink>
      </ScreenHeader>
      <ScreenBody>
        <Alert variant="warning">
          <TriangleAlert />
          {t.orderNotFound}
        </Alert>
      </ScreenBody>
    </Screen>
  );
}
