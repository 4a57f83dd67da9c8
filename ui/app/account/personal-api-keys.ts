import { listOf, recordOf, requestJson, textOf } from "@core";

/** A key with which a program of the user's reaches their messages. */
export interface PersonalApiKey {
  id: string;
  name: string;
  active: boolean;
  /** The first characters of the secret, which is shown only once. */
  prefix: string;
  canWrite: boolean;
  lastUsedAt?: string;
}

const PATH = "/api/user/api-keys";

const parseKeys = (answer: unknown): PersonalApiKey[] =>
  listOf(recordOf(answer)["keys"]).flatMap((entry) => {
    const { id, name, status, key_prefix, scopes, last_used_at } = recordOf(entry);
    if (typeof id !== "string") return [];
    return [
      {
        id,
        name: textOf(name) ?? "",
        active: status === "active",
        prefix: textOf(key_prefix) ?? "",
        canWrite: listOf(scopes).includes("workspace:write"),
        lastUsedAt: textOf(last_used_at),
      },
    ];
  });

export const fetchPersonalApiKeys = () => requestJson(PATH, { parse: parseKeys });

/** Gives the secret, which the engine never tells again. */
export const createPersonalApiKey = (name: string, write: boolean) =>
  requestJson(PATH, {
    method: "POST",
    makesOne: true,
    json: { name, write },
    parse(answer) {
      const secret = textOf(recordOf(answer)["key"]);
      if (!secret) throw new Error("The engine made no key");
      return secret;
    },
  });

export const revokePersonalApiKey = (id: string) =>
  requestJson(`${PATH}/${encodeURIComponent(id)}`, { method: "DELETE" });
