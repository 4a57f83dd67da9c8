import { fetchWithTimeout } from "@core";

export type AutomationResult<T> = { ok: true; value: T } | { ok: false; message: string };

/** Pauses or resumes what a channel's event sets off. Never fails: the message is for the user. */
export async function setChannelHookEnabled(
  slug: string,
  hookId: string,
  enabled: boolean,
): Promise<AutomationResult<true>> {
  const path = `/api/channels/${encodeURIComponent(slug)}/hooks/${encodeURIComponent(hookId)}`;
  const headers = { "Content-Type": "application/json" };
  const status = await fetchWithTimeout(path, { method: "PUT", headers, body: JSON.stringify({ enabled }) }).then(
    (response) => (response.ok ? 200 : response.status),
    () => 0,
  );
  if (status === 200) return { ok: true, value: true };
  return {
    ok: false,
    message: status === 403 ? "Only channel admins can pause or resume this." : "Could not update the automation.",
  };
}
