import { agentChat, leavePlace } from "@core";
import { useEffect } from "react";
import { useLocation, useNavigate } from "react-router";

const PREFIX = "/chat/";

/** "/chat/<slug>": leaves word for the shell which agent to open, and goes to the shell. */
export function ChatSlugRedirect() {
  const { pathname } = useLocation();
  const navigate = useNavigate();

  useEffect(() => {
    try {
      leavePlace(agentChat(decodeURIComponent(pathname.slice(PREFIX.length))));
    } catch {
      // A slug that cannot be read names no agent.
    }
    void navigate("/chat", { replace: true });
  }, [pathname, navigate]);

  return null;
}
