/** How a trial ended: the garment fits, was changed there and then at the counter, or goes back for changes. */
export const TRIAL_OUTCOMES = ["fits", "done_here", "changes"] as const;

export const MAX_TRIAL_ENTRIES_PER_GARMENT = 30;
