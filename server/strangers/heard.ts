import type { z } from "zod";

/** The schema that a route has last read its body with. The test's wrapper of `readBody` writes it. */
export const heard: { schema?: z.ZodType } = {};
