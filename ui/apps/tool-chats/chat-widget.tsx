/*
 * Renders the small chat window beside a tool and sends out whatever it cannot show itself.
 * ToolChat first loads the session, then sets up an in-memory router in which ToolTalk finds the
 * tool's agent and shows the conversation. Tasks, routes and links opened in the chat are caught
 * by useWayOut and passed on to the main window through openBesideChat, while links into n8n go to
 * the tool's own view.
 */
import {
  AGENT_RECORDS,
  bridge,
  EmptyState,
  IconButton,
  ListStates,
  loadSession,
  openPlace,
  openPlacesElsewhere,
  PageSpinner,
  SkinnedHost,
  useLoaded,
  useMyAgents,
} from "@core";
import { X } from "lucide-react";
import { type MouseEvent, useEffect, useState } from "react";
import { MemoryRouter, useLocation, useNavigate } from "react-router";
import { AgentConversation, appSlot } from "../../agents";
import { hideTask, useShownTask } from "../../crewline";
import { appParts } from "../chat-parts";
import { toolAddress } from "../tools/tool-views";
import { type ChatTool, closeToolChat, openBesideChat, TOOL_CHATS } from "./tool-chats";
import "./chat-widget.css";

appSlot.parts = appParts;

/** What n8n's agent has built opens in the tool beside the chat, and not in the browser. */
function openInTool(event: MouseEvent): void {
  const { href = "" } = (event.target instanceof Element && event.target.closest("a")) || {};
  // Ends in exactly one slash, so that an address that merely begins alike, such as one with port
  // 56789 against 5678, does not match.
  const base = toolAddress("n8n").replace(/\/*$/, "/");
  if (!href.startsWith(base)) return;
  event.preventDefault();
  event.stopPropagation();
  // The slice begins at the base's last slash: with a base of 22 characters, slice(21) leaves a
  // path such as /workflow/7.
  void bridge()?.n8nViewLoad?.(href.slice(base.length - 1));
}

/** The browser that draws this window has a clipboard of its own, which nobody pastes from. */
function copyByHost(): void {
  const write = bridge()?.writeClipboard;
  if (!write) return;
  const writeText = async (text: string) => {
    // A copy that the host turns down has to reject, as writeText of a real clipboard does, or the
    // caller would take it for done.
    if (!(await write(text)).ok) throw new Error("The text was not copied.");
  };
  Object.defineProperty(navigator, "clipboard", { value: { writeText }, configurable: true });
}

/** Cards in a chat lead to other screens, which only the main window has. */
function useWayOut(): void {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const task = useShownTask();
  // Runs ahead of the effects below, so their openPlace calls already go to the main window on the
  // first pass.
  useEffect(() => {
    openPlacesElsewhere(openBesideChat);
    // A link leads to a fragment. This page has its own, by which it is known.
    const { hash: own } = location;
    const leadOut = () => {
      openPlace({ kind: "page", path: location.hash.slice(1) });
      // replaceState fires no hashchange, so putting the own fragment back does not call leadOut
      // again.
      history.replaceState(null, "", own);
    };
    window.addEventListener("hashchange", leadOut);
    return () => window.removeEventListener("hashchange", leadOut);
  }, []);
  useEffect(() => {
    if (!task) return;
    openPlace({ kind: "task", id: task });
    // Hidden again once it is passed on, so that choosing the same task a second time counts as a
    // change.
    hideTask();
  }, [task]);
  useEffect(() => {
    if (pathname === "/") return;
    openPlace({ kind: "page", path: pathname + search });
    void navigate("/", { replace: true });
  }, [pathname, search, navigate]);
}

/** The whole content of the small window beside a tool. */
function ToolChat({ tool }: { tool: ChatTool }) {
  const [isLoaded, setLoaded] = useState(false);
  useEffect(() => {
    copyByHost();
    void loadSession().then(() => setLoaded(true));
  }, []);
  if (!isLoaded) return <PageSpinner />;
  return (
    <MemoryRouter>
      <SkinnedHost name="tool-chat">
        <ToolTalk tool={tool} />
      </SkinnedHost>
    </MemoryRouter>
  );
}

function ToolTalk({ tool }: { tool: ChatTool }) {
  const { title, handle, agent } = TOOL_CHATS[tool];
  const loaded = useLoaded("all", AGENT_RECORDS);
  const agents = useMyAgents() ?? [];
  const config = agents.find(({ slug }) => slug === agent);
  useWayOut();
  return (
    <div className="screen" onClickCapture={tool === "n8n" ? openInTool : undefined}>
      <header className="pane-head">
        <h1 className="grow cut">
          {title} {handle && <span className="mono">{handle}</span>}
        </h1>
        <IconButton icon={X} label="Close" onClick={() => closeToolChat(tool)} />
      </header>
      <ListStates
        loaded={loaded}
        isEmpty={!config}
        empty={<EmptyState title="Its agent is not here">An administrator can give you access to it.</EmptyState>}
      >
        {config && (
          <AgentConversation config={config} allAgents={agents} projectId={null} conversationId={null} hideHeader />
        )}
      </ListStates>
    </div>
  );
}

export const N8nChatWidget = () => <ToolChat tool="n8n" />;
export const LoomcartChatWidget = () => <ToolChat tool="loomcart" />;
export const SkarvelChatWidget = () => <ToolChat tool="skarvel" />;
