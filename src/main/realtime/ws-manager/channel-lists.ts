import { isRecord, type UnknownRecord } from "../../../shared/is-record";
import type { Clock } from "../../clock";
import { discardBody } from "../../egress/discard-body";
import { readRecordOrNothing, textOr } from "../../egress/engine-requests";
import { askEngine } from "./ask-engine";
import type { PoolSession } from "./pool-session";

export interface ListedChannel {
  slug: string;
  name: string;
  id: string;
  isDm: boolean;
}

export interface ChannelLists {
  /** The channels that the user takes part in, then the direct messages. */
  channels: ListedChannel[];
  /** True when a list is missing only for now. */
  isIncomplete: boolean;
}

/** Each list stands for itself: an engine without direct messages still has its channels. */
export async function readChannelLists(session: PoolSession, clock: Clock): Promise<ChannelLists> {
  const [channels, dms] = await Promise.all([readList("channels", session, clock), readList("dms", session, clock)]);
  // Exactly 0 is a public channel that the user has not joined: it can be read, but has no socket for them.
  const joined = channels?.filter((channel) => channel.is_member !== 0) ?? [];
  return {
    channels: [
      ...joined.map((channel) => listed(channel, false, channel.name)),
      ...(dms ?? []).map((dm) => listed(dm, true, dm.peer_name, dm.name)),
    ].filter(({ slug }) => slug),
    isIncomplete: !channels || !dms,
  };
}

/** Null when the same request may well succeed later. */
async function readList(kind: "channels" | "dms", session: PoolSession, clock: Clock): Promise<UnknownRecord[] | null> {
  const read = async (response: Response) => {
    if (response.status === 429 || response.status >= 500) {
      discardBody(response);
      return null;
    }
    const list = (await readRecordOrNothing(response))[kind];
    return Array.isArray(list) ? list.filter(isRecord) : [];
  };
  return askEngine(session, clock, `/api/${kind}`, read).catch(() => null);
}

function listed(channel: UnknownRecord, isDm: boolean, ...names: unknown[]): ListedChannel {
  const slug = textOr(channel.slug, "");
  const name = names.find((candidate) => typeof candidate === "string" && candidate);
  return { slug, name: textOr(name, slug), id: textOr(channel.id, slug), isDm };
}
