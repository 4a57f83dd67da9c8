import { ADMIN_AGENTS, ADMIN_CHANNELS, useLoaded } from "@core";

export type Suggested = "channels" | "agents";

export const suggestionsId = (kind: Suggested): string => `flow-${kind}`;

/** Nobody knows ids by heart: fields that want one offer them by name. Without an answer they are typed. */
export function Suggestions() {
  const channels = useLoaded("all", ADMIN_CHANNELS).value ?? [];
  const agents = useLoaded("all", ADMIN_AGENTS).value ?? [];
  return (
    <>
      <datalist id={suggestionsId("channels")}>
        {channels.map(({ id, slug, name }) => (
          <option key={id} value={id} label={`#${name || slug}`} />
        ))}
      </datalist>
      <datalist id={suggestionsId("agents")}>
        {agents.map(({ id, name }) => (
          <option key={id} value={id} label={name} />
        ))}
      </datalist>
    </>
  );
}
