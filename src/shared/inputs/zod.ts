import { z } from "zod";

// zod compiles code from text for the first object it checks, which the pages' policy forbids. Every schema imports `z`
// from here, so that none is created before this setting.
z.config({ jitless: true });

export { z };
