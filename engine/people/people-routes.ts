/*
 * Answers two requests about who is here: a plain list of the other active accounts, and a
 * directory in which people and agents are searched together. The directory brings both kinds into
 * a common shape, narrows them in memory by type and name, and only then cuts out a page.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { limit, pageOf } from "../core/paging";
import type { Engine } from "../engine";
import type { Agent } from "./agents";

const attestationOf = ({ attestation }: Agent) =>
  attestation && { state: attestation.state, active: attestation.active, expiresAt: attestation.expires_at };

/** An agent may have a glyph in place of a picture; the lists take addresses only. */
const pictureOf = ({ avatar }: Agent) =>
  avatar && /^(https:|data:image\/(png|jpeg|gif|webp)[;,])/.test(avatar) ? avatar : null;

export function registerPeople(api: Api, { people, agents, externalAgents }: Engine): void {
  api.user("GET /api/users", ({ person }) => ({
    users: people
      .active()
      .filter(({ id }) => id !== person.id)
      .map(({ id, name, email, avatar_url }) => ({ id, name, email, avatar_url })),
  }));

  api.user("GET /api/directory/people", ({ person, query }) => {
    // An unknown type is caught and counts as none, so both kinds are listed instead of the
    // request being refused.
    const { q, type, ...page } = query({
      q: z.string().default(""),
      type: z.enum(["user", "agent"]).optional().catch(undefined),
      limit: limit(20, 50),
      cursor: z.string().optional(),
    });
    const everybody = [
      ...people.active().map(({ id, name, avatar_url }) => ({
        id,
        name,
        type: "user" as const,
        isSelf: id === person.id,
        avatarUrl: avatar_url,
      })),
      ...[...agents.usable(), ...externalAgents.offeredTo(person)].map((agent) => ({
        id: agent.id,
        name: agent.name,
        type: "agent" as const,
        isSelf: false,
        avatarUrl: pictureOf(agent),
        slug: agent.slug,
        description: agent.description,
        model: agent.model || null,
        source: agent.source,
        attestation: attestationOf(agent),
      })),
    ];
    // A blank search becomes the empty text, which every name includes, so it filters nothing out.
    const wanted = q.trim().toLowerCase();
    const found = everybody.filter(
      (entry) => (!type || entry.type === type) && entry.name.toLowerCase().includes(wanted),
    );
    // The id follows the name in the key, so that entries of the same name can still be told
    // apart.
    const { page: members, nextCursor } = pageOf(found, ({ name, id }) => [name.toLowerCase(), id], {
      direction: "up",
      count: page.limit,
      cursor: page.cursor,
    });
    return { members, nextCursor };
  });
}
