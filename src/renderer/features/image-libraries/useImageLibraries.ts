import { useEffect, useState } from "react";
import type { LibraryFolders } from "#bridge/contract.ts";
import { tryInvoke } from "#bridge/page/client.ts";

interface ImageLibraries {
  /** `undefined` while they load; empty when they could not be read. */
  readonly folders: LibraryFolders | undefined;
  /** The message of the last failure. Cleared by the next success. */
  readonly error: string | undefined;
  /** Opens the folder picker. Cancelling it changes nothing. */
  readonly choose: (library: string) => Promise<void>;
  readonly clear: (library: string) => Promise<void>;
}

/** The folder of each image library on this computer. Neither action rejects. */
export function useImageLibraries(): ImageLibraries {
  const [folders, setFolders] = useState<LibraryFolders>();
  const [error, setError] = useState<string>();

  useEffect(() => {
    void tryInvoke("library:get").then((answer) => {
      setFolders(answer.ok ? answer.value : {});
      setError(answer.ok ? undefined : answer.error.message);
    });
  }, []);

  async function change(channel: "library:choose" | "library:clear", library: string): Promise<void> {
    const answer = await tryInvoke(channel, { library });
    if (answer.ok) setFolders(answer.value);
    setError(answer.ok ? undefined : answer.error.message);
  }

  return {
    folders,
    error,
    choose: (library) => change("library:choose", library),
    clear: (library) => change("library:clear", library),
  };
}
