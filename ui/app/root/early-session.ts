import { beginSession } from "@core";
import { WINDOW_KIND } from "./window-kind";

/** The page imports this first, so the host answers while all other modules are still being evaluated. */
if (WINDOW_KIND === "main") beginSession();
