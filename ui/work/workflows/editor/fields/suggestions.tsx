import { ADMIN_AGENTS, ADMIN_CHANNELS, useLoaded } from "@core";
import { createContext, type ReactNode, useContext, useMemo } from "react";

export type Suggested = "channels" | "agents";
type Names = ReadonlyMap<string, string>;

const NONE: Names = new Map();
const NamesContext = createContext<Readonly<Record<Suggested, Names>>>({ channels: NONE, agents: NONE });

export const suggestionsId = (kind: Suggested): string => `flow-${kind}`;

/** What an id that stands in a field belongs to. */
export const useNameOf = (kind: Suggested | undefined, id: string): string | undefined => {
  const names = useContext(NamesContext);
  return kind && names[kind].get(id.trim());
};

/** Nobody knows ids by heart: fields that want one offer them by name. Without an answer they are typed. */
export function Suggestions({ children }: { children: ReactNode }) {
  const { value: channels } = useLoaded("all", ADMIN_CHANNELS);
  const { value: agents } = useLoaded("all", ADMIN_AGENTS);
  const names = useMemo(
    () => ({
      channels: new Map(channels?.map(({ id, name, slug }) => [id, `#${name || slug}`])),
      agents: new Map(agents?.map(({ id, name }) => [id, name])),
    }),
    [channels, agents],
  );
  return (
    <NamesContext value={names}>
      {children}
      {(["channels", "agents"] as const).map((kind) => (
        <datalist key={kind} id={suggestionsId(kind)}>
          {[...names[kind]].map(([id, name]) => (
            <option key={id} value={id} label={name} />
          ))}
        </datalist>
      ))}
    </NamesContext>
  );
}
