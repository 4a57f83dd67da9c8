import { Icon, mergeClassNames, Skin, ThemePicker, usePaneLayout } from "@core";
import { ArrowLeft } from "lucide-react";
import { useRef, useState } from "react";
import { Outlet, useNavigate } from "react-router";
import { ConsoleSidebar } from "../nav";
import "./console-layout.css";

/** Below this width tables keep only names and numbers. */
const TIGHT_BELOW = 720;

/** The frame of every console page: the navigation, the way back, and the page, which alone scrolls. */
export function ConsoleLayout() {
  const navigate = useNavigate();
  const [collapsed, setCollapsed] = useState(false);
  const page = useRef<HTMLDivElement>(null);
  const isTight = usePaneLayout(page, TIGHT_BELOW) === "replace";
  return (
    <Skin className="console">
      <ConsoleSidebar collapsed={collapsed} onToggle={() => setCollapsed(!collapsed)} />
      <header className="console-bar">
        <button
          type="button"
          className="console-back"
          title="Back to the chat app"
          onClick={() => void navigate("/chat")}
        >
          <Icon icon={ArrowLeft} className="mark" />
          Back to app
        </button>
        <ThemePicker />
      </header>
      <div ref={page} className={mergeClassNames("console-page scroll", isTight && "tight")}>
        <Outlet />
      </div>
    </Skin>
  );
}
