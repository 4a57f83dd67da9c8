/*
 * Puts a conversation and the panel that replays its work on one screen. AgentConversation reports
 * its frames to useOssenComputer, which holds them with the step and the panel's state and gives
 * them to the header and the panel. OssenView keeps just the chat mode and gives OssenSession a
 * key per session, so that a change of session starts everything below it anew.
 */
import { type AgentConfig, beginningOf, countText, IconButton, stripControlChars, usePaneLayout } from "@core";
import { Monitor } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { AgentConversation } from "../chat/agent-conversation";
import type { ChatMode } from "../models";
import { WorkspaceFramesContext } from "../workspace-frames";
import { OssenComputerPanel } from "./ossen-computer-panel";
import { OssenMark } from "./ossen-mark";
import { useOssenComputer } from "./use-ossen-computer";
import "./ossen.css";

export interface OssenViewProps {
  agent: AgentConfig;
  allAgents: readonly AgentConfig[];
  /** Null for a new session. */
  conversationId: string | null;
  /** Rises with each new session. */
  chatKey: number;
  /**
   * When empty, the header shows the agent's description instead.
   */
  sessionTitle: string;
  onSlashCommand: (command: string) => void;
  /**
   * Should keep its identity between renders: the cleanup in OssenSession depends on it, so a new
   * function makes the old one report false even in the middle of a reply.
   */
  onLiveChange: (live: boolean) => void;
  onConversationStarted: (conversationId: string) => void;
}

/** Where the user hands work to Ossen and watches each step of it. */
export function OssenView(props: OssenViewProps) {
  // Held above the keyed component, so the chosen mode outlives a change of session.
  const [mode, setMode] = useState<ChatMode>("chat");
  // Two new sessions in a row both lack an id and differ by chatKey alone, as in slug/new/1 and
  // slug/new/2. A conversationId that goes from null to an id changes the key too, and so remounts
  // the session.
  const session = [props.agent.slug, props.conversationId ?? "new", props.chatKey].join("/");
  return <OssenSession key={session} {...props} mode={mode} onModeChange={setMode} />;
}

interface OssenSessionProps extends OssenViewProps {
  mode: ChatMode;
  onModeChange: (mode: ChatMode) => void;
}

function OssenSession({ mode, onModeChange, onLiveChange, ...props }: OssenSessionProps) {
  const { agent, allAgents, conversationId, sessionTitle, onSlashCommand, onConversationStarted } = props;
  const panes = useRef<HTMLDivElement>(null);
  // Taken from the element around both panes and given to the hook and the panel alike, so both
  // work from the same layout.
  const layout = usePaneLayout(panes);
  const computer = useOssenComputer(onLiveChange, layout);
  const { frames, running, panel, setPanel } = computer;
  // Nobody watches any more, so nothing here is live.
  useEffect(() => () => onLiveChange(false), [onLiveChange]);
  // The panel is rendered even when closed, so its state is kept until the session changes. The
  // button in the header reopens it as "open", even if it was "wide" before.
  return (
    <main className="screen ossen-view" data-panel={panel}>
      <header className="screen-head">
        <h1 className="head-title">
          <OssenMark working={running} />
          <span>
            Ossen <span className="meta">AGENT</span>
          </span>
        </h1>
        <span className="head-topic grow cut">
          {beginningOf(stripControlChars(sessionTitle || agent.description)) || "Autonomous assistant · always ready"}
        </span>
        {frames.length > 0 && <span className="state">{countText(frames.length, "step")}</span>}
        <span className="head-tools">
          <IconButton
            icon={Monitor}
            label="Ossen's computer"
            aria-pressed={panel !== "closed"}
            onClick={() => setPanel(panel === "closed" ? "open" : "closed")}
          />
        </span>
      </header>
      <div ref={panes} className="panes">
        <WorkspaceFramesContext value={computer.context}>
          <AgentConversation
            config={agent}
            skin="ossen"
            hideHeader
            projectId={null}
            conversationId={conversationId}
            allAgents={allAgents}
            agenticMode={mode}
            onModeChange={onModeChange}
            onSlashCommand={onSlashCommand}
            onOssenFrames={computer.onReport}
            onConversationStarted={onConversationStarted}
          />
        </WorkspaceFramesContext>
        <OssenComputerPanel
          frames={frames}
          idx={computer.idx}
          setIdx={computer.setIdx}
          panel={panel}
          setPanel={setPanel}
          live={running}
          layout={layout}
        />
      </div>
    </main>
  );
}
