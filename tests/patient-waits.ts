import { vi } from "vitest";

// `expect.poll` has the same limit in `vitest.config.ts`.
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = { timeout: 15_000 }) => waitFor(callback, options);
vi.waitUntil = (callback, options = { timeout: 15_000 }) => waitUntil(callback, options);
