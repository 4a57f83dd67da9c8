import { useSettled } from "@core";
import { useMemo } from "react";
import { type AppSearchParts, appSearchSlot, type SearchableApp } from "./app-search-slot";

const PAUSE_MS = 250;

export interface SearchAppsResultsProps {
  query: string;
  onEscape: () => void;
}

/** What installed apps have to say about a search, in their own way. */
export function SearchAppsResults({ query, onEscape }: SearchAppsResultsProps) {
  const parts = appSearchSlot.parts;
  const settled = useSettled(query, PAUSE_MS);
  // What they found goes at once with the words.
  if (!parts || !query.trim() || !settled.trim()) return null;
  const apps = parts.appsWithNativeSurface((app) => parts.commandSurfaceTarget(app, settled));
  if (apps.length === 0) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the apps' own elements have the focus
    <div
      className="palette-apps scroll"
      onKeyDown={(event) => {
        if (event.key === "Escape") onEscape();
      }}
    >
      {apps.map((app) => (
        <AppResult key={app.id} parts={parts} app={app} query={settled} />
      ))}
    </div>
  );
}

function AppResult({ parts, app, query }: { parts: AppSearchParts; app: SearchableApp; query: string }) {
  const { id, name } = app;
  const asked = parts.commandSurfaceTarget(app, query).query;
  // The same target for the same question: an app that has nothing new to show is not drawn again.
  const target = useMemo(() => parts.commandSurfaceTarget({ id, name }, asked), [parts, id, name, asked]);
  return <parts.NativeSurfaceSlot app={app} target={target} />;
}
