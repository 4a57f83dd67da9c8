/*
 * Lets a person look up, stop, steer and watch the browser that an agent uses in their
 * conversation. Steering takes two steps: take-control only asks for an approval, and the
 * browser_take_control tool hands over control once it is granted. Watching takes two as well: a
 * signed-in request fetches a ticket, and the socket is opened with it.
 */
import { z } from "zod";
import { type Api, claimsOf } from "../core/api";
import { newId } from "../core/ids";
import { comeBack } from "../core/open-lines";
import { notFound, Refusal } from "../core/refusal";
import type { Sockets } from "../core/sockets";
import { Tickets } from "../core/tickets";
import type { UserClaims } from "../core/tokens";
import type { Engine } from "../engine";

/** Watching an agent's browser, and steering it with leave. */
export function registerCloudBrowsers(
  api: Api,
  sockets: Sockets,
  { cloudBrowsers, agents, turns, lines, people, tokens }: Engine,
): void {
  // A ticket carries the claims along, so the socket can check the sign-in again without the
  // request that asked for it.
  const tickets = new Tickets<{ leaseId: string; claims: UserClaims }>(30);

  api.user("GET /api/user/computer/lease", ({ person, query }) => {
    const lease = cloudBrowsers.ofConversation(person, query({ conversation_id: z.string() }).conversation_id);
    return { lease: lease ? cloudBrowsers.shown(lease) : null };
  });

  api.user("POST /api/user/computer/leases/:id/stop", ({ person, params }) => {
    // own finds only running browsers, so stopping a second time is refused as not found.
    cloudBrowsers.stop(cloudBrowsers.own(person, params.id), "user_stop");
    return { lease: null };
  });

  api.user("POST /api/user/computer/leases/:id/hand-back", ({ person, params }) => {
    const lease = cloudBrowsers.own(person, params.id);
    cloudBrowsers.handBack(lease);
    return { lease: cloudBrowsers.shown(lease) };
  });

  api.user("POST /api/user/computer/leases/:id/take-control", ({ person, params }) => {
    const lease = cloudBrowsers.own(person, params.id);
    const agent = agents.find(lease.agentId);
    if (!agent) throw notFound("agent");
    if (lease.control === "human") return { approval: { error: "You have control already.", code: "control_held" } };
    // It belongs to no run: the agent goes on until somebody has decided.
    const caller = { agent, startedBy: person.id, channelId: null, parentId: null, conversationId: null, traceId: "" };
    // Must come before the new wish is stored: withdrawWish reads lease.wish, and the older
    // approval would otherwise stay pending with nothing pointing to it.
    cloudBrowsers.withdrawWish(lease);
    const approval = turns.approvals.request(caller, "browser_take_control", { lease_id: lease.id }, newId("call"), {
      minutes: 5,
    });
    // Remembered so that a later request or the end of the browser can cancel it.
    lease.wish = approval.id;
    return {
      approval: {
        ...{ approval_required: true, approval_id: approval.id, tool_name: approval.tool_name },
        ...{ message: approval.message, expires_at: approval.expires_at },
        on_behalf_of_label: approval.on_behalf_of_label,
      },
    };
  });

  api.user("POST /api/user/computer/leases/:id/view-ticket", ({ person, params, request }) => ({
    ticket: tickets.issue({ leaseId: cloudBrowsers.own(person, params.id).id, claims: claimsOf(request, tokens) }),
  }));

  sockets.add({
    path: /^\/api\/computer\/view\/(?<id>[^/]+)$/,
    admit({ id }, query) {
      const ticket = tickets.use(query.get("ticket") ?? "");
      // The ticket may outlast what it was issued for, so both the sign-in and the browser are
      // looked up afresh.
      const lease = ticket && people.signedIn(ticket.claims) && cloudBrowsers.byId(ticket.leaseId);
      // The path must name the ticket's own browser; a ticket for one does not open another.
      if (!lease || lease.id !== id) throw new Refusal(401, "This ticket is not good any more.");
      lines.refuseTooMany(lease.userId);
      // Runs once the socket exists, so every refusal has to happen above. The line closes the
      // socket when rights change, and what lines.add returns runs when the socket closes.
      return (socket) => {
        socket.on(
          "close",
          lines.add(lease.userId, () => socket.close(comeBack, "rights have changed")),
        );
        cloudBrowsers.attach(lease, socket);
      };
    },
  });
}
