import { z } from "zod";

// The pages' policy forbids compiling code from text, which the library would try with the first object it checks. Every
// schema of the program takes `z` from here, so none is created before this setting.
z.config({ jitless: true });

export { z };
