import type { Member } from "../channels/channels";
import type { Engine } from "../engine";
import { type NodeData, textIn } from "./flow";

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
