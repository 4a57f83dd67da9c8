import { AdminGate, Skin } from "@core";
import { useState } from "react";
import { Outlet } from "react-router";
import { ConsoleSidebar } from "../../console";

/** The console's screens, for administrators. */
export function ConsoleFrame() {
  const [collapsed, setCollapsed] = useState(false);
  return (
    <AdminGate>
      <Skin className="console-host">
        <ConsoleSidebar collapsed={collapsed} onToggle={() => setCollapsed(!collapsed)} />
        <Outlet />
      </Skin>
    </AdminGate>
  );
}
