/*
 * Loads the join requests of a channel, keeps those still open, and offers them as a count and as
 * a list with Approve and Reject. The count hook and the list both read `JOIN_REQUESTS` by the
 * channel's slug, and `joinRequestsChanged` invalidates that query. An answer is posted through
 * the `writes` that the parent hands in; its follow-up takes the request out of the loaded list
 * and, after an approval, tells the parent.
 */
import {
  Avatar,
  Button,
  invalidate,
  requestJson,
  ShownPart,
  safePath,
  sharedQuery,
  useLoaded,
  type Writes,
} from "@core";
import { z } from "zod";
import { formatShortDate } from "../files/engine-dates";

/**
 * A missing or malformed name, email or date falls back and leaves the request usable. `id` and
 * `status` have no fallback: one request without them fails the parse of the whole list.
 */
const joinRequest = z.object({
  id: z.string(),
  user_name: z.string().catch(""),
  user_email: z.string().nullish().catch(null),
  created_at: z.string().catch(""),
  status: z.string(),
});

type JoinRequest = z.infer<typeof joinRequest>;

const requestList = z.object({ requests: z.array(joinRequest) });
const requestsPath = (slug: string) => safePath`/api/channels/${slug}/join-requests`;
/**
 * Two status words count as open; a request with another one, such as "approved", is dropped.
 */
const isOpen = ({ status }: JoinRequest) => status === "pending" || status === "requested";

/**
 * The filter runs within `parse`, so the list and the count see open requests only and need no
 * check of their own.
 */
const JOIN_REQUESTS = sharedQuery("join requests", (slug: string, signal) =>
  requestJson(requestsPath(slug), { signal, parse: (answer) => requestList.parse(answer).requests.filter(isOpen) }),
);

/** Somebody has asked to join, or was answered; without a slug maybe anywhere. */
export const joinRequestsChanged = (slug?: string): void => invalidate(JOIN_REQUESTS, slug);

/** How many wait to be let in; 0 for those who can't decide about it. */
export const useJoinRequestCount = (slug: string, canDecide: boolean): number =>
  useLoaded(canDecide ? slug : null, JOIN_REQUESTS).value?.length ?? 0;

export interface JoinRequestsProps {
  channelSlug: string;
  writes: Writes;
  onApproved: () => void;
}

/** Who asks to join a private channel. Nothing shows where that cannot be read. */
export function JoinRequests({ channelSlug, writes, onApproved }: JoinRequestsProps) {
  const path = requestsPath(channelSlug);
  const { value: requests, change } = useLoaded(channelSlug, JOIN_REQUESTS);
  // An empty list is truthy and goes on to "No pending requests"; only a list that has not loaded
  // ends here.
  if (!requests) return null;

  // The request's id is the key of the write, so `writes.running(request.id)` disables both
  // buttons of this row and leaves the other rows usable.
  const decide = ({ id, user_name: name }: JoinRequest, answer: "approve" | "reject") =>
    void writes.write(
      id,
      () =>
        requestJson(`${path}/${encodeURIComponent(id)}/${answer}`, {
          method: "POST",
          failure: `Could not ${answer} the request of ${name || "this person"}.`,
        }),
      () => {
        // Filters the list that `change` hands in, not `requests` from this render, so that two
        // answers under way at once don't bring back each other's row.
        change((all) => all.filter((request) => request.id !== id));
        if (answer === "approve") onApproved();
      },
    );

  return (
    <section>
      <h3 className="rule">Pending Join Requests{requests.length > 0 && ` (${requests.length})`}</h3>
      {requests.length === 0 && <p className="members-none meta">No pending requests</p>}
      <ShownPart of={requests}>
        {(request) => (
          <div key={request.id} className="item">
            <span className="mark">
              <Avatar size="sm" id={request.id} name={request.user_name} />
            </span>
            <div className="item-body">
              <div className="item-line">
                <span className="item-title strong">{request.user_name}</span>
                <time className="meta">{formatShortDate(request.created_at)}</time>
              </div>
              {request.user_email && <div className="meta cut">{request.user_email}</div>}
              <div className="acts">
                <Button small disabled={writes.running(request.id)} onClick={() => decide(request, "approve")}>
                  Approve
                </Button>
                <Button small disabled={writes.running(request.id)} onClick={() => decide(request, "reject")}>
                  Reject
                </Button>
              </div>
            </div>
          </div>
        )}
      </ShownPart>
    </section>
  );
}
