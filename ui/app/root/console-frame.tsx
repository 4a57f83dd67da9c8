import { AdminGate } from "@core";
import { ConsoleLayout } from "../../console";

/** The console's screens, for administrators. */
export const ConsoleFrame = () => (
  <AdminGate>
    <ConsoleLayout />
  </AdminGate>
);
