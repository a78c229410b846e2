/** How long a browser may take to answer: a busy machine takes many times as long as a quiet one. */
export const PATIENCE_MS = 90_000;
