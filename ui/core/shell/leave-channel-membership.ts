import { tellChannelLeft } from "../../channels";
import { fetchWithTimeout } from "../session";

/** True when the user is out of the channel. The lists and the host then know of it, too. */
export async function leaveChannelMembership(slug: string, userId: string): Promise<boolean> {
  const path = `/api/channels/${encodeURIComponent(slug)}/members/${encodeURIComponent(userId)}`;
  const left = await fetchWithTimeout(path, { method: "DELETE" }).then(
    ({ ok }) => ok,
    () => false,
  );
  if (left) await tellChannelLeft(slug);
  return left;
}
