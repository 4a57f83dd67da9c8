import { toWsUrl } from "../../egress/engine-url";

/** A ticket is good for one socket; the user's own token never stands in an address. */
export function socketUrl(base: string, slug: string, ticket: string, since: number | null): string {
  const address = `${toWsUrl(base)}/api/channels/${slug}/ws?ticket=${encodeURIComponent(ticket)}`;
  return since === null ? address : `${address}&since=${since}`;
}

/** For the log. */
export function maskWsUrl(url: string): string {
  return url.replace(/([?&](?:token|ticket)=)[^&]*/g, "$1***");
}
