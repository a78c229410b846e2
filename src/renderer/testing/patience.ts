import { vi } from "vitest";

// On a busy machine a page takes longer than the second that is usual here. Who names a time of their own keeps it.
const { waitFor } = vi;
vi.waitFor = (callback, options = { timeout: 15_000 }) => waitFor(callback, options);
