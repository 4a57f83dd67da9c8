/*
 * Lists, makes and revokes the API keys of a person. A key is stored under its hash, so the plain
 * key is told only in the answer to its creation; afterwards the list and the revoking go by
 * key_id.
 */
import { z } from "zod";
import type { Api, PersonCall } from "../core/api";
import { newId, newSecret } from "../core/ids";
import { nameUpTo } from "../core/names";
import { makesOneSecret } from "../core/once";
import { hashOfKey } from "../core/passwords";
import { recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";

export interface PersonalKey {
  /** The hash of the key, which itself is kept nowhere. */
  id: string;
  key_id: string;
  owner: string;
  name: string;
  status: "active" | "revoked";
  /**
   * The first eight characters: tmb_ and four of the secret, to tell keys apart in a list.
   */
  key_prefix: string;
  scopes: string[];
  last_used_at: string | null;
}

export const personalKeys = (store: Store) => recordsOf<PersonalKey>(store, "personal_key");

export function registerPersonalKeys(api: Api, engine: Engine): void {
  const keys = personalKeys(engine.store);

  // What the client gets as id is the key_id; the hash, which is the record's own id, is not sent.
  api.user("GET /api/user/api-keys", ({ person }) => ({
    keys: keys.list(person.id).map(({ key_id, name, status, key_prefix, scopes, last_used_at }) => ({
      id: key_id,
      name,
      status,
      key_prefix,
      scopes,
      last_used_at,
    })),
  }));

  const create = ({ person, body }: PersonCall) => {
    const { name, write } = body({ name: nameUpTo(100), write: z.boolean().default(false) });
    const key = `tmb_${newSecret()}`;
    const key_id = newId("key");
    keys.put(person.id, {
      id: hashOfKey(key),
      key_id,
      owner: person.id,
      name,
      status: "active",
      key_prefix: key.slice(0, 8),
      scopes: ["workspace:read", ...(write ? ["workspace:write"] : [])],
      last_used_at: null,
    });
    return { id: key_id, key };
  };
  api.user("POST /api/user/api-keys", makesOneSecret(engine, create));

  api.user("DELETE /api/user/api-keys/:id", ({ person, params }) => {
    const key = keys.list(person.id).find(({ key_id }) => key_id === params.id);
    if (!key) throw notFound("key");
    // Put back under the same id with a new status, so a revoked key still shows in the list.
    keys.put(person.id, { ...key, status: "revoked" });
    return {};
  });
}
