import type { Channel, Member } from "../channels/channels";
import type { Engine } from "../engine";
import { type NodeData, textIn } from "./flow";

/** The channel that a step names, by its id or as people write it. What two people say to each other is nobody's. */
export function channelNamed({ channels }: Engine, wanted: string): Channel | undefined {
  const name = wanted.trim();
  const channel = channels.byId(name) ?? channels.bySlug(name.replace(/^#/, "").toLowerCase());
  return channel?.type === "dm" ? undefined : channel;
}

/** Who is meant to do a task: a member of its channel by id or by name, since nobody knows ids by heart. */
export function assigneeIn(engine: Engine, channelId: string, wanted: string, data: NodeData): Member | undefined {
  const name = wanted.trim().replace(/^@/, "").toLowerCase();
  const type = textIn(data, "assign_type");
  const members = engine.channels.members(channelId).filter(({ member_type }) => !type || member_type === type);
  const found = members.find((member) =>
    [member.member_id, member.slug, member.name].some((own) => own.toLowerCase() === name),
  );
  const byFirstName = members.filter((member) => member.name.toLowerCase().split(" ")[0] === name);
  return found ?? (byFirstName.length === 1 ? byFirstName[0] : undefined);
}
