import { bridge, fetchWithTimeout, recordOf, requestJson, safePath, userHeaders } from "@core";

/** Detail: `slug`. The shells then open the channel as a member's. */
export const CHANNEL_JOINED_EVENT = "qor:channel-joined";

export type JoinOutcome = "joined" | "requested" | "failed";

const statusOf = (answer: unknown) =>
  typeof answer === "object" && answer !== null && "status" in answer ? answer.status : undefined;

async function askToJoin(slug: string): Promise<JoinOutcome> {
  const response = await fetchWithTimeout(safePath`/api/channels/${slug}/join`, {
    method: "POST",
    headers: userHeaders(),
  });
  // Somebody who has joined in another place is a member all the same.
  if (response.status === 409) return "joined";
  const status = statusOf(await response.json().catch(() => null));
  return status === "joined" || status === "requested" ? status : "failed";
}

/** Joins a public channel, or asks to be let into a private one. */
export async function joinChannel(slug: string): Promise<JoinOutcome> {
  const outcome = await askToJoin(slug).catch((): JoinOutcome => "failed");
  if (outcome === "joined") await tellJoined(slug);
  return outcome;
}

/** For somebody who has asked: opens the channel once an admin has let them in. */
export async function tellIfLetIn(slug: string): Promise<void> {
  const path = safePath`/api/channels/${slug}`;
  const member = await requestJson(path, {
    parse: (answer) => recordOf(recordOf(answer)["channel"])["is_member"],
  }).catch(() => undefined);
  if (member) await tellJoined(slug);
}

async function tellJoined(slug: string): Promise<void> {
  try {
    await bridge()?.refreshChannels?.();
  } catch (error) {
    // The shells load their lists on the event as well.
    console.warn("[channels] Could not refresh the list after joining", error);
  }
  window.dispatchEvent(new CustomEvent(CHANNEL_JOINED_EVENT, { detail: { slug } }));
}
