import OctagonX from "lucide-react/icons/octagon-x";
import { Alert } from "#ui/components/Alert.tsx";

/** A form's error. Always rendered: a screen reader announces only changes inside a live region that already exists. */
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
