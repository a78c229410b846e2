import { useEffect, useState } from "react";
import { tryInvoke } from "#bridge/page/client.ts";

const NO_CODES: readonly string[] = [];

/** The codes of the pictures in an image library's folder. Empty while the folder is not set or cannot be read. */
export function useLibraryCodes(library: string | undefined): readonly string[] {
  const [codes, setCodes] = useState(NO_CODES);
  useEffect(() => {
    if (!library) return undefined;
    let isWanted = true;
    void tryInvoke("library:codes", { library }).then((answer) => {
      if (isWanted) setCodes(answer.ok ? answer.value : NO_CODES);
    });
    return () => {
      isWanted = false;
    };
  }, [library]);
  return library ? codes : NO_CODES;
}
