import OctagonX from "lucide-react/icons/octagon-x";
import { Alert } from "#ui/components/Alert.tsx";

/** Why a form was refused. Always there: a live region speaks only of what is put into it while it exists. */
export const ErrorRegion = ({ error }: { readonly error: string | undefined }) => (
  <div role="alert" aria-atomic className="empty:hidden">
    {error && (
      <Alert variant="destructive" role="presentation">
        <OctagonX />
        {error}
      </Alert>
    )}
  </div>
);
