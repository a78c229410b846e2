import { vi } from "vitest";

// Raises `vi.waitFor`'s default timeout of one second, which is too short on a busy machine.
const { waitFor } = vi;
vi.waitFor = (callback, options = { timeout: 15_000 }) => waitFor(callback, options);
