import { vi } from "vitest";

// Raises the default timeout of one second, which is too short on a busy machine.
const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = { timeout: 15_000 }) => waitFor(callback, options);
vi.waitUntil = (callback, options = { timeout: 15_000 }) => waitUntil(callback, options);
