/** The pause in typing after which a search runs. */
export const SEARCH_DEBOUNCE_MS = 250;
