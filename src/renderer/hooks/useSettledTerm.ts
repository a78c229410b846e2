import { useEffect, useState } from "react";
import { SEARCH_DEBOUNCE_MS } from "#ui/constants/search.ts";

/** The text of a search box, and `settled`: the same once typing has paused, which is what a query should see. */
export function useSettledTerm() {
  const [term, type] = useState("");
  const [settled, setSettled] = useState("");
  useEffect(() => {
    const timer = setTimeout(() => setSettled(term), SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [term]);

  return {
    term,
    settled,
    type,
    /** Sets both at once, as on Enter. */
    settle(text: string) {
      type(text);
      setSettled(text);
    },
  };
}
