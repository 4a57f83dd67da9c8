import { config } from "zod";

// Unless told before the first schema, the library tries to make code from text, which the pages' policy forbids and reports.
config({ jitless: true });
