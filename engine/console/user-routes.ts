/*
 * Registers the administrators' requests for listing, creating, changing and deleting accounts,
 * and for reading or replacing the agents that belong to one. A handler reads its fields first,
 * then looks up the account, and runs its checks before it writes, since a thrown refusal must
 * leave nothing half done. Steps that belong together share one store.write, and lines.endOf
 * follows only after it.
 */
import { z } from "zod";
import { type Api, bearerOf } from "../core/api";
import { nameUpTo } from "../core/names";
import { hashPassword } from "../core/passwords";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

const fields = {
  name: nameUpTo(200),
  email: z.string().trim().max(320),
  role: z.enum(["user", "admin"]),
  password: z.string().max(1000),
};

async function hashOf(password: string): Promise<string> {
  // The lower bound stands here rather than in the shape, where parse would only say that the
  // field is missing or not valid. 7 characters are refused, 8 pass.
  if (password.length < 8) throw new Refusal(400, "A password needs at least 8 characters.");
  return hashPassword(password);
}

/** The accounts of the workspace, as administrators keep them. */
export function registerAccounts(api: Api, { people, access, agents, lines, store, tokens }: Engine): void {
  const find = (id: string): Person => {
    const person = people.byId(id);
    if (!person) throw notFound("user");
    return person;
  };
  // ownerId is the account being changed, which may keep its own address; without it, as for a new
  // account, whoever has the address is a conflict.
  const checkEmail = (email: string, ownerId?: string) => {
    if (!z.email().safeParse(email).success) throw new Refusal(400, "This is no e-mail address.");
    const owner = people.byEmail(email);
    if (owner && owner.id !== ownerId) throw new Refusal(409, `${owner.name} already has this e-mail address.`);
  };
  /** Whoever locks themselves out can't undo it. */
  const checkIsOther = (caller: Person | null, { id }: Person) => {
    // With the administrator's secret the caller is null, so this compares undefined with an id
    // and lets the change through.
    if (caller?.id === id) throw new Refusal(409, "This is your own account. Ask another administrator.");
  };

  api.admin("GET /api/admin/users", ({ query }) => {
    const wanted = query({ search: z.string().default("") })
      .search.trim()
      .toLowerCase();
    return {
      users: people
        .all()
        .filter(({ name, email }) => `${name} ${email}`.toLowerCase().includes(wanted))
        .map(({ id, name, email, role, status, last_login_at }) => ({
          id,
          name,
          email,
          role,
          status,
          last_login_at,
          agent_count: access.agentsOf(id).length,
        })),
    };
  });

  api.admin("POST /api/admin/users", async ({ body, reply }) => {
    const { password, ...account } = body(fields);
    const passwordHash = await hashOf(password);
    // After the hash, which takes its time: somebody else may have taken the address meanwhile.
    checkEmail(account.email);
    const { id } = people.add({ ...account, passwordHash });
    reply.code(201);
    return { id };
  });

  api.admin("PUT /api/admin/users/:user", async ({ person: caller, params, body, request }) => {
    const { password, ...changes } = body({
      ...z.object(fields).partial().shape,
      status: z.enum(["active", "disabled"]).optional(),
    });
    const hash = password === undefined ? null : await hashOf(password);
    // Looked up after the hash: from here to the write nothing is awaited, so no other request can
    // change the account in between.
    const person = find(params.user);
    if (changes.email !== undefined) checkEmail(changes.email, person.id);
    const isDemoted = person.role === "admin" && changes.role === "user";
    if (changes.status === "disabled" || isDemoted) checkIsOther(caller, person);
    store.write(() => {
      // Fields that the body leaves out keep the person's values: {"role": "admin"} changes the
      // role and leaves name and address.
      people.change(person.id, { ...person, ...changes });
      if (hash)
        people.setPassword(person.id, hash, caller?.id === person.id ? tokens.signInBehind(bearerOf(request)) : null);
    });
    // A new name, a new address or a promotion to administrator doesn't come here.
    if (hash || isDemoted || changes.status === "disabled") lines.endOf(person.id);
    return {};
  });

  api.admin("DELETE /api/admin/users/:user", ({ person: caller, params }) => {
    const person = find(params.user);
    checkIsOther(caller, person);
    store.write(() => {
      access.setAgentsOf(person.id, []);
      people.remove(person.id);
    });
    lines.endOf(person.id);
    return {};
  });

  api.admin("GET /api/admin/users/:user/agents", ({ params }) => ({
    agents: access.agentsOf(find(params.user).id).map((id) => ({ id })),
  }));

  api.admin("PUT /api/admin/users/:user/agents", ({ params, body }) => {
    const { agentIds } = body({ agentIds: z.array(z.string()).max(10_000) });
    const person = find(params.user);
    // One unknown id refuses the whole list before anything is set. An empty list passes and takes
    // all agents away.
    if (agentIds.some((id) => agents.find(id)?.id !== id)) throw notFound("agent");
    access.setAgentsOf(person.id, agentIds);
    return {};
  });
}
