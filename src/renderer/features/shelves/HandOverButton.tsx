import PackageCheck from "lucide-react/icons/package-check";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export const HandOverButton = (props: ButtonProps) => (
  <Button {...props}>
    <PackageCheck />
    {useStrings().shelvesHandOver}
  </Button>
);
