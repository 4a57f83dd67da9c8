import type { Channel } from "../channels/channels";
import type { Message } from "../channels/messages";
import { mentionedNames } from "../channels/post-message";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import { notRouted, routeMessage } from "./orchestrator";

/** The agents that answer a message: those it names, those that listen to all, and those that the channel picks. */
export function agentsCalledBy(engine: Engine, channel: Channel, message: Message): Agent[] {
  if (message.author_type === "system") return [];
  const members = engine.channels.members(channel.id, "agent");
  const author = members.find((member) => member.member_id === message.author_id);
  // An agent's words start others only when it is there to direct them; anything else could go on for ever.
  if (message.author_type === "agent" && author?.listen_mode !== "orchestrator") return [];
  const mentioned = mentionedNames(message.content);
  const usable = engine.agents.usable();
  const memberOf = (agent: Agent) => members.find(({ member_id }) => member_id === agent.id);
  const free = usable.filter((agent) => agent.source !== "app" && memberOf(agent)?.listen_mode === "mention");
  const routing = mentioned.size ? notRouted : routeMessage(engine, channel, message, free);
  return usable.filter((agent) => {
    const member = memberOf(agent);
    if (agent.id === message.author_id) return false;
    if (mentioned.has(agent.slug)) return engine.turns.answers(channel, agent, message.author_id);
    if (!member || message.author_type !== "user" || agent.source === "app") return false;
    const directs = member.listen_mode === "orchestrator" && mentioned.size === 0 && !routing.isTaken;
    return member.listen_mode === "always" || directs || routing.answering.has(agent.id);
  });
}
