import type { Engine } from "../engine";
import { logActivity } from "./activity-log";
import type { Channel, NewMember } from "./channels";

/** Tells of a change of members: the channel, and the person, who has no socket there yet. */
function tellMembership(engine: Engine, channel: Channel, member: { id: string; name: string }, joined: boolean): void {
  const type = engine.agents.find(member.id) ? "agent" : "user";
  logActivity(engine, channel, { type: joined ? "member_joined" : "member_left", actor: { ...member, type } });
  engine.hub.publish(channel.id, { type: "members_changed", memberId: member.id, memberName: member.name, joined });
  if (type === "user") tellPersonOfMembership(engine, channel, member.id, joined);
}

/** Adds a member and tells the channel; nothing happens for somebody who is there already. */
export function joinChannel(engine: Engine, channel: Channel, member: NewMember, name: string): void {
  engine.store.write(() => {
    if (engine.channels.addMember(channel.id, member)) tellMembership(engine, channel, { id: member.id, name }, true);
  });
}

/** Answers false for somebody who is no member. */
export function leaveChannel(engine: Engine, channel: Channel, memberId: string): boolean {
  const { store, people, channels, hub, scheduledTasks, turns, agentControl } = engine;
  const name = channels.members(channel.id).find(({ member_id }) => member_id === memberId)?.name;
  if (name === undefined) return false;
  store.write(() => {
    tellMembership(engine, channel, { id: memberId, name }, false);
    channels.removeMember(channel.id, memberId);
    // An agent that was taken out says nothing more there by itself.
    scheduledTasks.pause("agent_left_the_channel", channel.id, memberId);
    turns.endWork({ channelId: channel.id, agentId: memberId });
    hub.dismiss(channel.id, memberId);
    const person = people.byId(memberId);
    if (person) agentControl.releaseHidden(person);
  });
  return true;
}

/** Takes an agent that is deleted out of all channels: nobody can mention it or give it a task any more. */
export function leaveAllChannels(engine: Engine, agentId: string): void {
  engine.store.write(() => {
    // In some it worked without being a member.
    engine.turns.endWork({ agentId });
    for (const channel of engine.channels.ofMember(agentId)) leaveChannel(engine, channel, agentId);
  });
}

/** Lets the person's client open or leave the channel at once. */
export function tellPersonOfMembership(engine: Engine, channel: Channel, personId: string, joined: boolean): void {
  const { id: channelId, slug: channelSlug, type: channelType } = channel;
  engine.hub.tellPeople((userId) => userId === personId, {
    type: "membership_changed",
    channelId,
    channelSlug,
    channelType,
    joined,
  });
}
