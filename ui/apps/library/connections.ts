/*
 * Loads the providers and the user's own connections in one request and reduces the answer to
 * checked fields. `disconnect` deletes one connection and leaves the reloading to its caller.
 */
import { listOf, recordOf, requestJson, safePath, sanitizeText, sharedQuery, textOf } from "@core";

/** An outside account that agents may use in the user's name. */
export interface Connection {
  id: string;
  provider: string;
  account: string;
  needsSignIn: boolean;
}

export interface Connections {
  providers: readonly { slug: string; name: string }[];
  own: readonly Connection[];
}

function parse(answer: unknown): Connections {
  const { providers, connections } = recordOf(answer);
  return {
    providers: listOf(providers).flatMap((entry) => {
      const { slug, name } = recordOf(entry);
      // An entry without a usable slug is dropped; one without a usable name shows its slug.
      const known = textOf(slug);
      return known ? [{ slug: known, name: sanitizeText(name, 120) || known }] : [];
    }),
    own: listOf(connections).flatMap((entry) => {
      const { id, provider_slug, account_label, status } = recordOf(entry);
      const [known, provider] = [textOf(id), textOf(provider_slug)];
      // A revoked connection counts as none, so its provider shows as not connected. Another
      // status than `active`, say `expired`, stays listed with `needsSignIn` set.
      if (!known || !provider || status === "revoked") return [];
      return [{ id: known, provider, account: sanitizeText(account_label, 200), needsSignIn: status !== "active" }];
    }),
  };
}

export const CONNECTIONS = sharedQuery("connections", (_: "own", signal) =>
  requestJson("/api/user/connections", { signal, parse }),
);

export const disconnect = (id: string) => requestJson(safePath`/api/user/connections/${id}`, { method: "DELETE" });
