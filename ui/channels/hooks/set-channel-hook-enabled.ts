import { requestJson, safePath } from "@core";

const FAILED = "Could not update the automation.";

/** Pauses or resumes what an event of the channel sets off. */
export async function setChannelHookEnabled(slug: string, hookId: string, enabled: boolean): Promise<void> {
  const path = safePath`/api/channels/${slug}/hooks/${hookId}`;
  const refusal = (status: number) => (status === 403 ? "Only channel admins can pause or resume this." : FAILED);
  await requestJson(path, { method: "PUT", json: { enabled }, refusal, unanswered: FAILED });
}
