/*
 * Lists the active apps with icon, description and publisher, and hands the id of a chosen one to
 * onOpenApp. The rows come from the registry through useActiveApps, while the outcome of
 * loadEnabledApps only steers what ListStates shows.
 */
import { EmptyState, Icon, ListStates, Row, ScreenHead, useLoaded } from "@core";
import { BadgeCheck, LayoutGrid } from "lucide-react";
import { appIcon } from "../registry/app-icons";
import { useActiveApps } from "../registry/app-registry";
import { loadEnabledApps } from "../registry/refresh-enabled-apps";
import "./apps-screen.css";

/** The apps of the workspace. */
export function AppsScreen({ onOpenApp }: { onOpenApp: (appId: string) => void }) {
  const apps = useActiveApps();
  // Its value matters only while the registry is empty: with an app there, loaded gets the value
  // true at once and keeps the sync's other fields. With none, the sync's own state goes to
  // ListStates beside isEmpty.
  const sync = useLoaded("all", loadEnabledApps);
  // The apps are in the registry since the start; the sync only looks for newer ones.
  const loaded = apps.length > 0 ? { ...sync, value: true } : sync;
  return (
    <main className="screen apps-screen">
      <ScreenHead icon={LayoutGrid} title="Apps" />
      <div className="scroll grow">
        <ListStates
          loaded={loaded}
          isEmpty={apps.length === 0}
          empty={<EmptyState title="No apps enabled yet">An administrator adds them for everybody.</EmptyState>}
        >
          <ul aria-label="Apps">
            {apps.map(({ id, name, description, publisher, rail }) => (
              <li key={id}>
                <Row
                  icon={appIcon(rail[0]?.icon)}
                  label={
                    <>
                      <span className="strong">{name}</span> <span className="meta">{description}</span>
                    </>
                  }
                  trailing={
                    <span className="state" title={publisher.verified ? "Verified publisher" : undefined}>
                      {publisher.verified && <Icon icon={BadgeCheck} size="sm" />}
                      {publisher.id}
                    </span>
                  }
                  onClick={() => onOpenApp(id)}
                />
              </li>
            ))}
          </ul>
        </ListStates>
      </div>
    </main>
  );
}
