import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { Alert } from "#ui/components/Alert.tsx";

export const DangerAlert = ({ children }: { readonly children: ReactNode }) => (
  <Alert variant="destructive">
    <TriangleAlert />
    <div className="min-w-0 wrap-anywhere">{children}</div>
  </Alert>
);
