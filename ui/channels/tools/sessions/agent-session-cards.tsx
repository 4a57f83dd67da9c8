import { useKeptFocus } from "@core";
import type { AgentSession } from "../../realtime";
import type { ChannelMember } from "../../record";
import { AgentSessionCard, type SessionActions } from "./agent-session-card";

export interface AgentSessionCardsProps extends SessionActions {
  sessions: ReadonlyMap<string, AgentSession>;
  agents: readonly ChannelMember[];
  onOpenPanel: (session: AgentSession) => void;
}

/** Those that the channel still has to know of, in the order in which they came. */
export function AgentSessionCards({ sessions, agents, ...card }: AgentSessionCardsProps) {
  const open = [...sessions.values()].filter(({ status }) => status !== "completed" && status !== "cancelled");
  // With the last card the keyboard goes on to the message box below.
  const cards = useKeptFocus<HTMLDivElement>((around) =>
    open.length ? null : around.at(-1)?.parentElement?.querySelector("textarea"),
  );
  return (
    <div ref={cards} className="session-cards">
      {open.map((session) => (
        <AgentSessionCard
          key={session.id}
          session={session}
          agentId={agents.find(({ name }) => name === session.agent_name)?.member_id}
          {...card}
        />
      ))}
    </div>
  );
}
